import { isRecord } from '../records/coerce';

export type Json = Record<string, unknown>;

export const recordsOf = (value: unknown): Json[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];
export const recordOf = (value: unknown): Json => (isRecord(value) ? value : {});

/** The first of these fields that holds a text or a figure, as it stands. */
export function textOf(record: Json, ...names: string[]): string {
  for (const name of names) {
    const value = record[name];
    if (typeof value === 'string' && value) return value;
    if (typeof value === 'number' && Number.isFinite(value)) return String(value);
  }
  return '';
}

export const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** The first of these fields that holds more than blanks, without those around it. */
export const trimmedOf = (record: Json, ...names: string[]): string =>
  names.map((name) => trimmed(record[name])).find(Boolean) ?? '';

export const firstOf = (record: Json, ...names: string[]): unknown =>
  names.map((name) => record[name]).find((value) => value !== undefined && value !== null);

/** Only fields that hold something: absent ones are left out of the document. */
export const filled = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<Fields>;

export const withoutFrontMatter = (text: string): string =>
  text.replace(/^\uFEFF?---[^\S\n]*\n[\s\S]*?\n---[^\S\n]*(?:\n|$)/, '').trim();
