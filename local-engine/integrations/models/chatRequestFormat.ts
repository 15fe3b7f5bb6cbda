import { isRecord } from '../../base/http/input';

/** A message of the Chat Completions protocol. */
interface ChatMessage {
  role: string;
  content?: unknown;
  tool_calls?: unknown;
  reasoning_content?: string;
}

type MessageTransform = (messages: ChatMessage[]) => ChatMessage[];

const isText = (part: unknown): part is { text: string } =>
  isRecord(part) && part.type === 'text' && typeof part.text === 'string';

/**
 * Merges adjacent texts, and turns content without an image into a plain string. Many servers
 * accept nothing else.
 */
function mergeTextParts(message: ChatMessage): ChatMessage {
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

/**
 * Puts a short assistant message between a tool result and a following user message. Some servers
 * require it.
 */
const addReplyAfterToolResults: MessageTransform = (messages) =>
  messages.flatMap((message, index) =>
    message.role === 'user' && messages[index - 1]?.role === 'tool'
      ? [{ role: 'assistant', content: 'I see.' }, message]
      : [message],
  );

const formatForMostServers: MessageTransform = (messages) =>
  addReplyAfterToolResults(messages.map(mergeTextParts));

/** Mistral has no reasoning field and expects the reasoning in the content. */
function moveReasoningToContent({
  reasoning_content: thought,
  ...message
}: ChatMessage): ChatMessage {
  if (!thought) return message;
  const { content } = message;
  const words = typeof content === 'string' && content ? [{ type: 'text', text: content }] : [];
  const thinking = { type: 'thinking', thinking: [{ type: 'text', text: thought }], closed: true };
  return { ...message, content: [thinking, ...words] };
}

/**
 * DeepSeek requires the reasoning field in every assistant message, including those of other
 * models.
 */
const addReasoningField = (message: ChatMessage): ChatMessage =>
  message.role === 'assistant' ? { reasoning_content: '', ...message } : message;

const transforms = {
  openai: formatForMostServers,
  mistral: (messages) => formatForMostServers(messages).map(moveReasoningToContent),
  deepseek: (messages) => formatForMostServers(messages).map(addReasoningField),
} satisfies Record<string, MessageTransform>;

/** Adapts the body of a Chat Completions request to what the provider accepts. */
export const formatRequestFor =
  (provider: keyof typeof transforms) =>
  ({ messages, ...body }: Record<string, unknown>): Record<string, unknown> => ({
    ...body,
    messages: transforms[provider](messages as ChatMessage[]),
  });
