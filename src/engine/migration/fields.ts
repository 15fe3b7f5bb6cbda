import { isRecord } from '../records/coerce';

export type Json = Record<string, unknown>;

export const recordsOf = (value: unknown): Json[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];
export const recordOf = (value: unknown): Json => (isRecord(value) ? value : {});

/** Returns the first field that contains a text or a number, unchanged. */
export function firstText(record: Json, ...names: string[]): string {
  for (const name of names) {
    const value = record[name];
    if (typeof value === 'string' && value) return value;
    if (typeof value === 'number' && Number.isFinite(value)) return String(value);
  }
  return '';
}

export const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** Returns the first field that contains a number or a text that is not blank, trimmed. */
export const firstTrimmedText = (record: Json, ...names: string[]): string =>
  names.map((name) => firstText(record, name).trim()).find(Boolean) ?? '';

export const firstValue = (record: Json, ...names: string[]): unknown =>
  names.map((name) => record[name]).find((value) => value !== undefined && value !== null);

/** Removes empty fields, because the document leaves them out. */
export const omitEmpty = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<Fields>;

export const withoutFrontMatter = (text: string): string =>
  text.replace(/^\uFEFF?---[^\S\n]*\n[\s\S]*?\n---[^\S\n]*(?:\n|$)/, '').trim();

/**
 * Returns a function that finds the records with any of the given keys, in their order. Searching
 * the whole list for each agent would take minutes in a large file.
 */
export function indexRecords(records: Json[], keysOf: (record: Json) => string[]) {
  const indexes = new Map<string, number[]>();
  for (const [index, record] of records.entries()) {
    for (const key of keysOf(record)) {
      const known = indexes.get(key);
      if (known) known.push(index);
      else indexes.set(key, [index]);
    }
  }
  return (keys: Iterable<string>): Json[] => {
    const found = new Set([...keys].flatMap((key) => indexes.get(key) ?? []));
    return [...found].sort((one, other) => one - other).map((index) => records[index] as Json);
  };
}
