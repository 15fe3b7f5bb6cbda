import type { AssistantModelMessage, ModelMessage, ToolModelMessage } from 'ai';
import { countMessageTokens } from './messageTokens';
import { countTokens } from './tokens';

/** The share of the available tokens for tool results. The rest is for messages. */
const RESULT_SHARE = 0.7;

/** The file name and position at which the model can continue to read a result. */
type ReadPosition = { name: string; from: number } | undefined;

const isCall = (message: ModelMessage | undefined): message is AssistantModelMessage =>
  message?.role === 'assistant' &&
  Array.isArray(message.content) &&
  message.content.some(({ type }) => type === 'tool-call');

const mapResultText = (
  message: ToolModelMessage,
  change: (text: string, place?: ReadPosition) => string,
) => ({
  ...message,
  content: message.content.map((part) =>
    part.type === 'tool-result' && part.output.type === 'text'
      ? {
          ...part,
          output: {
            ...part.output,
            value: change(part.output.value, part.providerOptions?.tolva as ReadPosition),
          },
        }
      : part,
  ),
});

/** In characters. The end of a result often contains the most important part. */
const END_LENGTH = 400;
/** In characters. A result may start with its time, which is not part of the file. */
const TIME_LENGTH = 60;

function cutMiddle(text: string, maxTokens: number, position?: ReadPosition): string {
  const size = countTokens(text);
  if (size <= maxTokens) return text;
  const maxLength = Math.floor((text.length * maxTokens) / size);
  const end = Math.min(END_LENGTH, Math.floor(maxLength / 2));
  const omittedText = `${text.length - maxLength} characters are left out here`;
  const from = position && position.from + Math.max(0, maxLength - end - TIME_LENGTH);
  const rest = position ? `: read_file reads on in ${position.name} from ${from}` : '';
  return `${text.slice(0, maxLength - end)}\n[… ${omittedText}${rest} …]\n${text.slice(-end)}`;
}

/**
 * Cuts and removes tool results so that they fit into the context window, if summarizing did not
 * help. The oldest steps are removed together until half of the space is free. Later requests
 * then start the same, and the provider's cache stays valid.
 */
export function trimToolResults(messages: ModelMessage[], maxTokens: number): ModelMessage[] {
  const resultTokens = maxTokens * RESULT_SHARE;
  const trimmed = messages.map((message) => {
    if (message.role !== 'tool') return message;
    const share = resultTokens / 2 / message.content.length;
    return mapResultText(message, (text, place) => cutMiddle(text, share, place));
  });
  const steps = trimmed.flatMap((message, index) => {
    const call = trimmed[index - 1];
    if (message.role !== 'tool' || !isCall(call)) return [];
    return { index, size: countMessageTokens(call) + countMessageTokens(message) };
  });
  let [removedCount, size] = [0, 0];
  steps.forEach((step, number) => {
    size += step.size;
    if (size <= resultTokens) return;
    for (; removedCount < number && size > resultTokens / 2; removedCount += 1)
      size -= steps[removedCount]?.size ?? 0;
  });
  const removedIndexes = new Set(
    steps.slice(0, removedCount).flatMap(({ index }) => [index - 1, index]),
  );
  const first = steps[removedCount]?.index;
  return trimmed.flatMap((message, index) => {
    if (removedIndexes.has(index)) return [];
    if (removedCount === 0 || index !== first || message.role !== 'tool') return message;
    let isFirst = true;
    return mapResultText(message, (text) => {
      const note = isFirst ? `[${removedCount} steps before this one are left out here]\n` : '';
      isFirst = false;
      return note + text;
    });
  });
}
