/*
 * Turns the text of the open thread into a percentage of the model's context window.
 * contextPercent combines the character-based estimate with the window found through the task's or
 * the bot's model selection; an unknown window gives null throughout.
 */
import type { Message } from '../../../engine/records/types';
import type { EngineValues } from '../../../shell/engineState/types';

type Sources = Pick<
  EngineValues,
  'instances' | 'selectedBot' | 'selectedTask' | 'selectedMessages' | 'selectedStream'
>;

const sumOf = (texts: { text: string }[]) => texts.reduce((sum, { text }) => sum + text.length, 0);

/** A list is counted once; while an answer streams in, only its draft grows. */
const counted = new WeakMap<Message[], number>();

function countCharacters({ selectedMessages, selectedStream }: Sources): number {
  // The key is the array itself, so messages added in place would be missed. An empty list's 0 is
  // a valid cached value, because ?? only skips null and undefined.
  const known = counted.get(selectedMessages) ?? sumOf(selectedMessages);
  counted.set(selectedMessages, known);
  return known + sumOf(selectedStream);
}

export const estimateTokens = (state: Sources): number => Math.ceil(countCharacters(state) / 4);

/** How many tokens the thread's model takes, where the engine says so. */
export function contextWindowOf({ instances, selectedBot, selectedTask }: Sources): number | null {
  const own = selectedTask?.modelSelection;
  const selection = own?.instanceId ? own : selectedBot?.modelSelection;
  const instance = instances.find(({ instanceId }) => instanceId === selection?.instanceId);
  const option = instance?.models.options.find(({ id }) => id === selection?.model);
  return option?.contextWindow || null;
}

export function contextPercent(state: Sources): number | null {
  const window = contextWindowOf(state);
  // Null passes through. 50,000 tokens in a window of 40,000 would be 125, capped to 100.
  return window && Math.min(100, Math.round((estimateTokens(state) / window) * 100));
}

export const isContextNearlyFull = (percent: number | null): boolean =>
  percent !== null && percent >= 70;
