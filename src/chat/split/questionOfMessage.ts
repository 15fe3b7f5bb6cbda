import type { Message } from '../../engine/records/types';

const isQuestion = ({ role, text }: Message) => role === 'user' && text.trim() !== '';

/**
 * Returns the user's question that led to an answer, as it was sent, with the tags of its files.
 */
export function questionOfMessage(messages: Message[], messageId: string): string | undefined {
  const at = messages.findIndex(({ id }) => id === messageId);
  const parentId = messages[at]?.parentId;
  const question =
    messages.find((message) => message.id === parentId && isQuestion(message)) ??
    messages.slice(0, Math.max(0, at)).findLast(isQuestion);
  return question && (question.rawText ?? question.text);
}
