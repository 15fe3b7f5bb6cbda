import type { AssistantModelMessage, ModelMessage, ToolModelMessage } from 'ai';
import { countMessage } from './countMessage';
import { countTokens } from './tokens';

/** Results may fill this much of the room; the rest is for what people and the bot have said. */
const SHARE = 0.7;

/** Where the bot reads on in a result. */
type Place = { name: string; from: number } | undefined;

const isCall = (message: ModelMessage | undefined): message is AssistantModelMessage =>
  message?.role === 'assistant' &&
  Array.isArray(message.content) &&
  message.content.some(({ type }) => type === 'tool-call');

const changeText = (
  message: ToolModelMessage,
  change: (text: string, place?: Place) => string,
) => ({
  ...message,
  content: message.content.map((part) =>
    part.type === 'tool-result' && part.output.type === 'text'
      ? {
          ...part,
          output: {
            ...part.output,
            value: change(part.output.value, part.providerOptions?.tolva as Place),
          },
        }
      : part,
  ),
});

/** What matters often stands at the very end. */
const END = 400;
/** Before a result may stand when it came. */
const TIME = 60;

function withoutMiddle(text: string, room: number, place?: Place): string {
  const size = countTokens(text);
  if (size <= room) return text;
  const most = Math.floor((text.length * room) / size);
  const end = Math.min(END, Math.floor(most / 2));
  const left = `${text.length - most} characters are left out here`;
  const from = place && place.from + Math.max(0, most - end - TIME);
  const rest = place ? `: read_file reads on in ${place.name} from ${from}` : '';
  return `${text.slice(0, most - end)}\n[… ${left}${rest} …]\n${text.slice(-end)}`;
}

/** Keeps the results of many tools within a model's window where nothing else has made room. When they
 * outgrow it, the oldest steps leave together until half of it is free: so the conversation stays as it
 * was for many further steps, and the maker of the model knows it again. */
export function keepResultsWithin(messages: ModelMessage[], room: number): ModelMessage[] {
  const most = room * SHARE;
  const told = messages.map((message) => {
    if (message.role !== 'tool') return message;
    const share = most / 2 / message.content.length;
    return changeText(message, (text, place) => withoutMiddle(text, share, place));
  });
  const steps = told.flatMap((message, index) => {
    const call = told[index - 1];
    if (message.role !== 'tool' || !isCall(call)) return [];
    return { index, size: countMessage(call) + countMessage(message) };
  });
  let [gone, size] = [0, 0];
  steps.forEach((step, number) => {
    size += step.size;
    if (size <= most) return;
    for (; gone < number && size > most / 2; gone += 1) size -= steps[gone]?.size ?? 0;
  });
  const left = new Set(steps.slice(0, gone).flatMap(({ index }) => [index - 1, index]));
  const first = steps[gone]?.index;
  return told.flatMap((message, index) => {
    if (left.has(index)) return [];
    if (gone === 0 || index !== first || message.role !== 'tool') return message;
    let isFirst = true;
    return changeText(message, (text) => {
      const note = isFirst ? `[${gone} steps before this one are left out here]\n` : '';
      isFirst = false;
      return note + text;
    });
  });
}
