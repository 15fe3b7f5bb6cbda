/*
 * Keeps the unsent follow-ups as one JSON list under a single key, and drops stored entries that
 * lack a required string.
 */
import { type DeviceStorage, readJson } from '../../../engine/deviceStorage';
import { collect, isRecord } from '../../../engine/records/coerce';
import type { QueuedFollowUp } from '../types';

const key = 'tolva-follow-ups-v1';

/**
 * The send id is required too, so an entry without one is lost on reading.
 */
const isFollowUp = (value: unknown): value is QueuedFollowUp =>
  isRecord(value) &&
  ['queueId', 'sendId', 'text', 'threadId', 'botId'].every(
    (name) => typeof value[name] === 'string',
  );

/** The follow-ups that this tab still has to send. They survive a reload. */
export const readFollowUps = (storage: DeviceStorage): QueuedFollowUp[] =>
  collect(readJson(storage, key), (value) => (isFollowUp(value) ? value : null));

export function saveFollowUps(storage: DeviceStorage, items: QueuedFollowUp[]): void {
  // An empty queue leaves no key behind.
  if (items.length > 0) storage.write(key, JSON.stringify(items));
  else storage.remove(key);
}
