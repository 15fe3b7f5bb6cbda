import type { AssistantModelMessage, ModelMessage, ToolModelMessage } from 'ai';
import { countTokens } from './tokens';

/** Results may fill this much of the room; the rest is for what people and the bot have said. */
const SHARE = 0.7;
/** A shorter piece of a result says nothing. */
const LEAST = 60;

const isCall = (message: ModelMessage | undefined): message is AssistantModelMessage =>
  message?.role === 'assistant' &&
  Array.isArray(message.content) &&
  message.content[0]?.type === 'tool-call';

function textOf({ content: [result] }: ToolModelMessage): string {
  const output = result?.type === 'tool-result' ? result.output : undefined;
  return output?.type === 'text' ? output.value : '';
}

const withText = (message: ToolModelMessage, value: string): ToolModelMessage => ({
  ...message,
  content: message.content.map((part) =>
    part.type === 'tool-result' ? { ...part, output: { type: 'text', value } } : part,
  ),
});

/** What matters often stands at the very end. */
const END = 400;

const withoutMiddle = (text: string, most: number): string =>
  `${text.slice(0, Math.max(most - END, most / 2))}\n[…]\n${text.slice(-Math.min(END, most / 2))}`;

/** Keeps the results of many tools within a model's window, given as a call and its result at a
 * time. The newest may take half of what is left, then the one before it; what finds no room any
 * more leaves together with its call. */
export function keepResultsWithin(messages: ModelMessage[], room: number): ModelMessage[] {
  const kept: ModelMessage[] = [];
  let [left, gone] = [room * SHARE, 0];
  for (let index = messages.length - 1; index >= 0; index -= 1) {
    const message = messages[index] as ModelMessage;
    const call = messages[index - 1];
    if (message.role !== 'tool' || !isCall(call)) {
      kept.push(message);
      continue;
    }
    index -= 1;
    const text = textOf(message);
    const size = countTokens(text);
    const asked = countTokens(JSON.stringify(call.content));
    const most = left / 2 - asked;
    if (most < Math.min(size, LEAST)) {
      gone += 1;
      continue;
    }
    const shown = size <= most ? text : withoutMiddle(text, (text.length * most) / size);
    left -= asked + Math.min(size, most);
    kept.push(withText(message, shown), call);
  }
  kept.reverse();
  const oldest = kept.findIndex(({ role }) => role === 'tool');
  const message = kept[oldest];
  if (gone > 0 && message?.role === 'tool') {
    const note = `[${gone} steps before this one are left out here]`;
    kept[oldest] = withText(message, `${note}\n${textOf(message)}`);
  }
  return kept;
}
