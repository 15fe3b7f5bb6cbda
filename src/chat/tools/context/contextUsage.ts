/*
 * Estimates how much of a model's context window the open thread fills. getContextPercent divides
 * the estimated tokens by the window size, and isContextNearlyFull compares the result with 70.
 * Message lengths are cached by array identity, so a changed list must be a new array.
 */
import type { Message } from '../../../engine/records/types';
import type { EngineValues } from '../../../shell/engineState/types';

type ContextState = Pick<
  EngineValues,
  'instances' | 'selectedBot' | 'selectedTask' | 'selectedMessages' | 'selectedStream'
>;

const sumLengths = (texts: { text: string }[]) =>
  texts.reduce((sum, { text }) => sum + text.length, 0);

/** Caches the length of a message list. While an answer is being written, only its draft grows. */
const lengthCache = new WeakMap<Message[], number>();

function countCharacters({ selectedMessages, selectedStream }: ContextState): number {
  const messagesLength = lengthCache.get(selectedMessages) ?? sumLengths(selectedMessages);
  lengthCache.set(selectedMessages, messagesLength);
  return messagesLength + sumLengths(selectedStream);
}

/**
 * Takes four characters as one token and rounds up, so 10 characters give 3 tokens.
 */
export const estimateTokens = (state: ContextState): number =>
  Math.ceil(countCharacters(state) / 4);

/** Returns the size of the model's context window in tokens, or null if unknown. */
export function getContextWindow({
  instances,
  selectedBot,
  selectedTask,
}: ContextState): number | null {
  const own = selectedTask?.modelSelection;
  // A task's selection without an instance is ignored as a whole, including its model.
  const selection = own?.instanceId ? own : selectedBot?.modelSelection;
  const instance = instances.find(({ instanceId }) => instanceId === selection?.instanceId);
  const option = instance?.models.options.find(({ id }) => id === selection?.model);
  // A window of 0 also becomes null, which keeps getContextPercent from dividing by zero.
  return option?.contextWindow || null;
}

export function getContextPercent(state: ContextState): number | null {
  const window = getContextWindow(state);
  return window && Math.min(100, Math.round((estimateTokens(state) / window) * 100));
}

export const isContextNearlyFull = (percent: number | null): boolean =>
  percent !== null && percent >= 70;
