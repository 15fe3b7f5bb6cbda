import type { AssistantContent, ModelMessage, UserContent } from 'ai';
import { makeNote } from './notes';

export const getParts = (content: ModelMessage['content']) =>
  typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;

type AssistantPart = Exclude<AssistantContent, string>[number];

/**
 * Providers expect the reasoning first, then the text, then the tool calls. Separate texts would
 * be joined without a space.
 */
function mergeAssistantParts(parts: AssistantPart[]): AssistantPart[] {
  const reasoning = parts.filter(({ type }) => type === 'reasoning');
  const texts = parts.flatMap((part) => (part.type === 'text' ? part.text : []));
  const others = parts.filter(({ type }) => type !== 'reasoning' && type !== 'text');
  const textParts = texts.length > 0 ? [{ type: 'text' as const, text: texts.join('\n\n') }] : [];
  return [...reasoning, ...textParts, ...others];
}

/**
 * Merges consecutive messages of the same role, which many servers reject. Servers also reject
 * conversations that start or end with an assistant message, so a note is added there.
 */
export function mergeMessages(messages: ModelMessage[]): ModelMessage[] {
  const joined: ModelMessage[] = [];
  if (messages[0]?.role === 'assistant') joined.push(makeNote('The user has opened the chat'));
  for (const message of messages) {
    const last = joined.at(-1);
    if (last?.role === 'user' && message.role === 'user') {
      last.content = [...getParts(last.content), ...getParts(message.content)] as UserContent;
    } else if (last?.role === 'assistant' && message.role === 'assistant') {
      const parts = [...getParts(last.content), ...getParts(message.content)];
      last.content = mergeAssistantParts(parts as AssistantPart[]);
    } else joined.push({ ...message });
  }
  if (joined.at(-1)?.role === 'assistant') {
    joined.push(makeNote('Go on right after your last word, and repeat nothing'));
  }
  return joined;
}
