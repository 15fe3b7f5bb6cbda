import { type DeviceStorage, readJson, tabStorage } from '../../../engine/deviceStorage';
import { isRecord } from '../../../engine/records/coerce';
import type { ReasoningEntry } from '../types';

/** What bots thought, by thread and turn, oldest first. The engine does not tell it again. */
export type ReasoningStore = Record<string, ReasoningEntry>;

export const REASONING_STORE_KEY = 'tolva.seq65.reasoning';
const MOST_ENTRIES = 60;
const MOST_CHARACTERS = 40_000;

export const reasoningKey = (threadId: string, turnKey: string) => `${threadId}::${turnKey}`;

export function readReasoningStore(storage: DeviceStorage = tabStorage): ReasoningStore {
  const stored = readJson(storage, REASONING_STORE_KEY);
  if (!isRecord(stored)) return {};
  const store: ReasoningStore = {};
  for (const [key, value] of Object.entries(stored)) {
    if (!isRecord(value)) continue;
    const { text, startedAt, endedAt } = value;
    if (typeof text !== 'string' || typeof startedAt !== 'number') continue;
    store[key] = { text, startedAt, ...(typeof endedAt === 'number' && { endedAt }) };
  }
  return store;
}

export function saveReasoningStore(
  store: ReasoningStore,
  storage: DeviceStorage = tabStorage,
): void {
  storage.write(REASONING_STORE_KEY, JSON.stringify(store));
}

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
  const text = ((old?.text ?? '') + delta).slice(-MOST_CHARACTERS);
  const next = { ...store, [key]: { text, startedAt: old?.startedAt ?? now } };
  for (const oldest of Object.keys(next).slice(0, -MOST_ENTRIES)) delete next[oldest];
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

export const reasoningSeconds = ({ startedAt, endedAt }: ReasoningEntry, now: number) =>
  Math.max(1, Math.round(((endedAt ?? now) - startedAt) / 1000));

/** The entry begun last in the thread, as long as the bot still thinks. */
export function openReasoning(store: ReasoningStore, threadId: string): ReasoningEntry | null {
  const key = Object.keys(store).findLast((other) => other.startsWith(reasoningKey(threadId, '')));
  const entry = key === undefined ? undefined : store[key];
  return entry && entry.endedAt === undefined ? entry : null;
}
