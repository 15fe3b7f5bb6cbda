import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { asRecord } from '../../engine/records/coerce';

/** What a device keeps of a long draft when it has no room for all of it. */
const shortenedDraft = 100_000;

/** Where a thread's draft stands on this device. */
export const draftKey = (account: string, thread: string): string =>
  ['tolva.draft.v1', account || 'anon', thread].map(encodeURIComponent).join('.');

export function readDraft(key: string): string {
  const { v } = asRecord(readJson(deviceStorage, key));
  return typeof v === 'string' ? v : '';
}

/** A text of nothing but white space removes the draft. */
export function writeDraft(key: string, text: string, now = Date.now()): void {
  const write = (v: string) => deviceStorage.write(key, JSON.stringify({ v, at: now }));
  if (text.trim() === '') deviceStorage.remove(key);
  else if (!write(text)) write(text.slice(0, shortenedDraft));
}
