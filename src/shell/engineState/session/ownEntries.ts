import { isRecord } from '../../../engine/records/coerce';

/** What stands in a stored text: the list or the record, or the text itself. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Entries by their ids, and not one entry. */
const isTable = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) && !['id', 'botId', 'threadId'].some((name) => name in value);

export interface Divided {
  own: string | null;
  rest: string | null;
}

/** Divides a stored text into the entries of which `isOwn` holds, and the others. */
export function divide(text: string, isOwn: (entry: string) => boolean): Divided {
  if (!isOwn(text)) return { own: null, rest: text };
  const value = parse(text);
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

const nameOf = (entry: unknown) =>
  (isRecord(entry) && (entry.id ?? entry.sendId)) || JSON.stringify(entry);

/** Adds to a stored list or table what it lacks. What stands there stays. Null where only one of the two
 * texts can stand. */
export function mergeStored(present: string | null, added: string): string | null {
  if (present === null || present === added) return added;
  const [before, more] = [parse(present), parse(added)];
  if (Array.isArray(before) && Array.isArray(more)) {
    const known = new Set(before.map(nameOf));
    return JSON.stringify([...before, ...more.filter((entry) => !known.has(nameOf(entry)))]);
  }
  return isTable(before) && isTable(more) ? JSON.stringify({ ...more, ...before }) : null;
}
