import { isRecord } from '../../../engine/records/coerce';

/** Parses a stored text. A text that is not JSON is returned as it is. */
function parseStored(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Whether the value is a map of entries by id, and not a single entry. */
const isTable = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) && !['id', 'botId', 'threadId'].some((name) => name in value);

export interface SplitEntries {
  own: string | null;
  rest: string | null;
}

/** Splits a stored text into the entries for which `isOwn` returns true, and the others. */
export function splitEntries(text: string, isOwn: (entry: string) => boolean): SplitEntries {
  if (!isOwn(text)) return { own: null, rest: text };
  const value = parseStored(text);
  const isOwnEntry = (entry: unknown) => isOwn(JSON.stringify(entry));
  const store = (all: object) => (Object.keys(all).length > 0 ? JSON.stringify(all) : null);
  if (Array.isArray(value)) {
    const others = value.filter((entry) => !isOwnEntry(entry));
    return { own: store(value.filter(isOwnEntry)), rest: store(others) };
  }
  if (!isTable(value)) return { own: text, rest: null };
  const [own, rest] = [true, false].map((side) =>
    store(Object.fromEntries(Object.entries(value).filter((entry) => isOwnEntry(entry) === side))),
  );
  return { own: own ?? null, rest: rest ?? null };
}

const getEntryId = (entry: unknown) =>
  (isRecord(entry) && (entry.id ?? entry.sendId)) || JSON.stringify(entry);

/**
 * Adds missing entries to a stored list or map. Existing entries are kept. Returns null if the
 * two texts cannot be merged.
 */
export function mergeStoredEntries(present: string | null, added: string): string | null {
  if (present === null || present === added) return added;
  const [before, more] = [parseStored(present), parseStored(added)];
  if (Array.isArray(before) && Array.isArray(more)) {
    const known = new Set(before.map(getEntryId));
    return JSON.stringify([...before, ...more.filter((entry) => !known.has(getEntryId(entry)))]);
  }
  return isTable(before) && isTable(more) ? JSON.stringify({ ...more, ...before }) : null;
}
