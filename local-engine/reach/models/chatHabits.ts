import { isRecord } from '../../base/http/input';

/** A message as it travels in the common protocol. */
interface Said {
  role: string;
  content?: unknown;
  tool_calls?: unknown;
  reasoning_content?: string;
}

type Habit = (messages: Said[]) => Said[];

const isText = (part: unknown): part is { text: string } =>
  isRecord(part) && part.type === 'text' && typeof part.text === 'string';

/** Texts that follow each other are one, and a text without a picture is no list: many servers read
 * nothing else. */
function joinTexts(message: Said): Said {
  if (!Array.isArray(message.content)) return message;
  const parts: unknown[] = [];
  for (const part of message.content) {
    const last = parts.at(-1);
    if (isText(last) && isText(part)) {
      parts[parts.length - 1] = { ...last, text: `${last.text}\n\n${part.text}` };
    } else parts.push(part);
  }
  const [first] = parts;
  return { ...message, content: parts.length === 1 && isText(first) ? first.text : parts };
}

/** Some want the assistant to speak between the result of a tool and the next words of the user. */
const answerResults: Habit = (messages) =>
  messages.flatMap((message, index) =>
    message.role === 'user' && messages[index - 1]?.role === 'tool'
      ? [{ role: 'assistant', content: 'I see.' }, message]
      : [message],
  );

const usual: Habit = (messages) => answerResults(messages.map(joinTexts));

/** Mistral has no field for what its models thought: it belongs to what they said. */
function thinkAloud({ reasoning_content: thought, ...message }: Said): Said {
  if (!thought) return message;
  const { content } = message;
  const words = typeof content === 'string' && content ? [{ type: 'text', text: content }] : [];
  const thinking = { type: 'thinking', thinking: [{ type: 'text', text: thought }], closed: true };
  return { ...message, content: [thinking, ...words] };
}

/** DeepSeek misses the thoughts also where there were none, as in what another model has said. */
const thinkAlways = (message: Said): Said =>
  message.role === 'assistant' ? { reasoning_content: '', ...message } : message;

const habits = {
  openai: usual,
  mistral: (messages) => usual(messages).map(thinkAloud),
  deepseek: (messages) => usual(messages).map(thinkAlways),
} satisfies Record<string, Habit>;

/** Puts a request of the common protocol as a maker reads it. */
export const spokenTo =
  (maker: keyof typeof habits) =>
  ({ messages, ...body }: Record<string, unknown>): Record<string, unknown> => ({
    ...body,
    messages: habits[maker](messages as Said[]),
  });
