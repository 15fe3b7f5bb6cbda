import { deviceStorage, editsKey, readJson, tabStorage } from './deviceStorage';
import { asRecord } from './records/coerce';

/** The last sent edit of each page in each draft. */
const SENT_KEY = 'tolva.draft.v1.sent';
const MAX_SENT = 200;

const readSent = () => asRecord(readJson(deviceStorage, SENT_KEY));

const listEdits = (key: string) =>
  Object.entries(asRecord(readJson(tabStorage, editsKey(key)))).map(
    ([page, at]) => [`${page} ${key}`, Number(at)] as const,
  );

/**
 * Tells the other tabs that the stored draft was sent. Call it before the draft is removed.
 */
export function markSent(key: string): void {
  const sent = new Map(Object.entries(readSent()));
  for (const [edit, at] of listEdits(key)) {
    // Moves the entry to the end, because the first ones are forgotten.
    sent.delete(edit);
    sent.set(edit, at);
  }
  const latest = Object.fromEntries([...sent].slice(-MAX_SENT));
  deviceStorage.write(SENT_KEY, JSON.stringify(latest));
}

/** Whether another tab has sent the draft that this one shows, and nothing was typed here since. */
export function isSentElsewhere(key: string): boolean {
  const sent = readSent();
  const edits = listEdits(key);
  return edits.length > 0 && edits.every(([edit, at]) => Number(sent[edit]) >= at);
}

/** Calls the listener after another tab has sent a draft. Returns a function that stops this. */
export function onSentElsewhere(listener: () => void): () => void {
  const handleStorage = ({ key }: StorageEvent) => {
    if (key === SENT_KEY) listener();
  };
  window.addEventListener('storage', handleStorage);
  return () => window.removeEventListener('storage', handleStorage);
}
