/*
 * Keeps the reasoning text of each turn, with its start and end times, in a store that is copied
 * on change. `appendReasoning` creates or extends an entry, `endReasoning` closes it once, and
 * `saveReasoningStore` writes the whole store as JSON.
 */
import { type DeviceStorage, tabStorage } from '../../../engine/deviceStorage';
import type { ReasoningEntry } from '../types';
import { REASONING_STORE_KEY, type ReasoningStore, reasoningKey } from './reasoning';

const MAX_ENTRIES = 60;
const MAX_CHARACTERS = 40_000;

export function appendReasoning(
  store: ReasoningStore,
  threadId: string,
  turnKey: string,
  delta: string,
  now: number,
): ReasoningStore {
  if (delta === '') return store;
  const key = reasoningKey(threadId, turnKey);
  const old = store[key];
  // Beyond the limit the beginning is cut, so the newest text stays.
  const text = ((old?.text ?? '') + delta).slice(-MAX_CHARACTERS);
  const next = { ...store, [key]: { text, startedAt: old?.startedAt ?? now } };
  // With 61 keys, `slice(0, -60)` yields just the first one; with 60 or fewer it yields none.
  for (const oldest of Object.keys(next).slice(0, -MAX_ENTRIES)) delete next[oldest];
  return next;
}

export function endReasoning(
  store: ReasoningStore,
  threadId: string,
  turnId: string | undefined,
  now: number,
): ReasoningStore {
  const key = turnId && reasoningKey(threadId, turnId);
  const entry = key ? store[key] : undefined;
  if (!key || !entry || entry.endedAt !== undefined) return store;
  return { ...store, [key]: { ...entry, endedAt: now } };
}

/**
 * 400 ms rounds to 0 and is raised to 1.
 */
export const reasoningSeconds = ({ startedAt, endedAt }: ReasoningEntry, now: number) =>
  Math.max(1, Math.round(((endedAt ?? now) - startedAt) / 1000));

export function saveReasoningStore(
  store: ReasoningStore,
  storage: DeviceStorage = tabStorage,
): void {
  storage.write(REASONING_STORE_KEY, JSON.stringify(store));
}
