import type { AssistantContent, ModelMessage, UserContent } from 'ai';

/** What a model has to know and nobody has said. */
export const note = (text: string): ModelMessage => ({ role: 'user', content: `[${text}]` });

export const asParts = (content: ModelMessage['content']) =>
  typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;

type AssistantPart = Exclude<AssistantContent, string>[number];

/** Makers want the thought before the words and the calls that came of it, and run words together. */
function joinWords(parts: AssistantPart[]): AssistantPart[] {
  const thoughts = parts.filter(({ type }) => type === 'reasoning');
  const texts = parts.flatMap((part) => (part.type === 'text' ? part.text : []));
  const others = parts.filter(({ type }) => type !== 'reasoning' && type !== 'text');
  const words = texts.length > 0 ? [{ type: 'text' as const, text: texts.join('\n\n') }] : [];
  return [...thoughts, ...words, ...others];
}

/** Many servers refuse two messages of the same speaker in a row, and an assistant who begins or who
 * has the last word. */
export function joinTurns(messages: ModelMessage[]): ModelMessage[] {
  const joined: ModelMessage[] = [];
  if (messages[0]?.role === 'assistant') joined.push(note('The user has opened the chat'));
  for (const message of messages) {
    const last = joined.at(-1);
    if (last?.role === 'user' && message.role === 'user') {
      last.content = [...asParts(last.content), ...asParts(message.content)] as UserContent;
    } else if (last?.role === 'assistant' && message.role === 'assistant') {
      const parts = [...asParts(last.content), ...asParts(message.content)];
      last.content = joinWords(parts as AssistantPart[]);
    } else joined.push({ ...message });
  }
  if (joined.at(-1)?.role === 'assistant') {
    joined.push(note('Go on right after your last word, and repeat nothing'));
  }
  return joined;
}
