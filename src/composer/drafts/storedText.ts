import { draftStorage, readJson } from '../../engine/deviceStorage';
import { asRecord } from '../../engine/records/coerce';

/**
 * How many characters of a draft outlive the tab if the device storage has no space for all of it.
 */
const SHORTENED_LENGTH = 100_000;

/** The storage key of a thread's draft. */
export const draftKey = (account: string, thread: string): string =>
  ['tolva.draft.v1', account || 'anon', thread].map(encodeURIComponent).join('.');

export function readDraft(key: string): string {
  const { v } = asRecord(readJson(draftStorage, key));
  return typeof v === 'string' ? v : '';
}

/** Saves the draft with its time. A blank text removes the draft, but not that of another tab. */
export function writeDraft(key: string, text: string, now = Date.now()): void {
  const serialize = (v: string) => JSON.stringify({ v, at: now });
  if (text.trim() === '') draftStorage.remove(key);
  else draftStorage.write(key, serialize(text), serialize(text.slice(0, SHORTENED_LENGTH)));
}
