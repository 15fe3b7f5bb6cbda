import { type DeviceStorage, readJson, tabStorage } from '../../../engine/deviceStorage';
import { isRecord } from '../../../engine/records/coerce';
import type { ReasoningEntry } from '../types';

/** The reasoning of bots by thread and turn, the oldest first. The engine sends it only once. */
export type ReasoningStore = Record<string, ReasoningEntry>;

export const REASONING_STORE_KEY = 'tolva.seq65.reasoning';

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

/** The latest reasoning entry of a thread while its bot is still thinking, else null. */
export function findOpenReasoning(store: ReasoningStore, threadId: string): ReasoningEntry | null {
  const key = Object.keys(store).findLast((other) => other.startsWith(reasoningKey(threadId, '')));
  const entry = key === undefined ? undefined : store[key];
  return entry && entry.endedAt === undefined ? entry : null;
}
