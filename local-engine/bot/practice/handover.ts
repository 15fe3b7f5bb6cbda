import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { listMessages } from '../../workspaces/threads/messages';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import type { TurnHandler } from '../turn/turn';

const summaryPatterns = [
  /^write a short structured summary of this chat/i,
  /^сделай краткую структурированную выжимку/i,
];
const continuePatterns = [/^context from the previous chat/i, /^контекст из прошлого чата/i];

const toPlainLine = (text: string): string =>
  toSingleLine(withoutAttachmentTags(text).replace(/[#*`|>]/g, ''));

/** Summarizes the chat so that it can continue in a new one. */
const summarizeChat: TurnHandler = async (turn) => {
  const { messages } = listMessages(turn.w, turn.threadId, 60);
  const findTexts = (role: string) =>
    messages
      .filter((message) => message.role === role && message.text?.trim())
      .map((message) => toPlainLine(message.text ?? ''))
      .filter((text) => !summaryPatterns.some((request) => request.test(text)));
  const questions = findTexts('user');
  const bullets = (items: string[]) =>
    items.map((item) => `- ${item}`).join('\n') || '- nothing yet';
  return {
    text: [
      `**1) Goal**\n${bullets(questions.slice(0, 1))}`,
      `**2) Decided and done**\n${bullets(findTexts('bot').slice(-3))}`,
      `**3) Key facts**\n- ${messages.length} messages were read for this summary`,
      `**4) Open questions**\n${bullets(questions.filter((text) => text.endsWith('?')).slice(-2))}`,
      `**5) Next steps**\n${bullets(questions.slice(-1))}`,
    ].join('\n\n'),
  };
};

const continueChat: TurnHandler = async () => ({
  text: 'I have the summary of our earlier chat. Tell me which of the next steps comes first.',
});

/** Returns the handler for a message that moves a conversation to a new chat, or null. */
export function findHandoverHandler(text: string): TurnHandler | null {
  if (summaryPatterns.some((request) => request.test(text))) return summarizeChat;
  return continuePatterns.some((start) => start.test(text)) ? continueChat : null;
}
