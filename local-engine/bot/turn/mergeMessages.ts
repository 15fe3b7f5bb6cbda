import type { AssistantContent, ModelMessage } from 'ai';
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

/** Merges messages of the same role. */
function mergeRun([first, ...others]: [ModelMessage, ...ModelMessage[]]): ModelMessage {
  if (others.length === 0) return { ...first };
  const parts = [first, ...others].flatMap(({ content }) => getParts(content) as AssistantPart[]);
  const content = first.role === 'assistant' ? mergeAssistantParts(parts) : parts;
  return { ...first, content } as ModelMessage;
}

/**
 * Merges consecutive messages of the same role, which many servers reject. Servers also reject
 * conversations that start or end with an assistant message, so a note is added there.
 */
export function mergeMessages(messages: ModelMessage[]): ModelMessage[] {
  const runs: [ModelMessage, ...ModelMessage[]][] = [];
  if (messages[0]?.role === 'assistant') runs.push([makeNote('The user has opened the chat')]);
  for (const message of messages) {
    const last = runs.at(-1);
    const isMergeable = message.role === 'user' || message.role === 'assistant';
    if (last && isMergeable && last[0].role === message.role) last.push(message);
    else runs.push([message]);
  }
  const joined = runs.map(mergeRun);
  if (joined.at(-1)?.role === 'assistant') {
    joined.push(makeNote('Go on right after your last word, and repeat nothing'));
  }
  return joined;
}
