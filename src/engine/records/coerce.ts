import { cleanDisplayName, replaceAttachmentTags } from '../../i18n/botText';
import { translate } from '../../i18n/translate';

/**
 * How every record reads what the engine sent. Texts that people read are cleaned; ids, names used
 * in addresses, paths, hosts and commands stay exactly as sent, or they would no longer fit.
 */
export type RawRecord = Record<string, unknown>;

const emptyRecord: RawRecord = Object.freeze({});
const emptyList: readonly unknown[] = Object.freeze([]);

export const isRecord = (value: unknown): value is RawRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const asRecord = (value: unknown): RawRecord => (isRecord(value) ? value : emptyRecord);

/** Null for what is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The record that a text holds; an empty one when it holds none. */
export const parseRecord = (text: string): RawRecord => asRecord(parseJson(text));

export const asList = (value: unknown): readonly unknown[] =>
  Array.isArray(value) ? value : emptyList;

export function hasFields(value: unknown): value is RawRecord {
  if (!isRecord(value)) return false;
  for (const _key in value) return true;
  return false;
}

export const asCleanText = (value: unknown, fallback = ''): string =>
  typeof value === 'string' ? cleanDisplayName(value) : fallback;

/** A name to show; `defaultKey` is translated only where the engine sent no text. */
export const asLabel = (value: unknown, defaultKey: string): string =>
  typeof value === 'string' ? cleanDisplayName(value) : translate(defaultKey);

/** A text of many lines to show, with its indents and columns. */
export const asCleanBody = (value: unknown): string =>
  typeof value === 'string' ? replaceAttachmentTags(value).trim() : '';

/** A value to send back or compare, exactly as sent. */
export const asSentText = (value: unknown, fallback = ''): string =>
  typeof value === 'string' ? value : fallback;

export const asNumber = (value: unknown, fallback = 0): number =>
  isNumber(value) ? value : fallback;

export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value);

export const numberOrNull = (value: unknown): number | null => (isNumber(value) ? value : null);

export const asTrue = (value: unknown): boolean => value === true;

/** An entry of a list of names: numbers count as their text, anything else as nothing. */
export const asName = (value: unknown): string | null =>
  nonEmptyText(typeof value === 'number' ? String(value) : value);

/** Not trimmed: ids and keys are taken as sent. */
export const nonEmptyText = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value : null;

export const isFilledText = (value: unknown): value is string =>
  typeof value === 'string' && /\S/.test(value);

/** A name or a word of the engine, of a length that cannot break a line. */
export const shortText = (value: unknown, most = 120): string | undefined =>
  (typeof value === 'string' && value.trim().slice(0, most)) || undefined;

export function parseTimestamp(value: unknown): number | null {
  if (isNumber(value)) return value;
  if (typeof value !== 'string' || value === '') return null;
  return numberOrNull(Date.parse(value));
}

/** A number, or a text that is one. */
export function parseNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return numberOrNull(number);
}

/** Seconds, milliseconds or a date text. */
export function parseTime(value: unknown): number | null {
  const number = parseNumber(value);
  const at = number ?? (typeof value === 'string' ? Date.parse(value) : Number.NaN);
  if (!(at > 0)) return null;
  return number !== null && number < 1e12 ? number * 1000 : at;
}

export function httpUrlOrNull(value: unknown): string | null {
  if (typeof value !== 'string' || value === '') return null;
  try {
    const url = new URL(value);
    return url.protocol === 'http:' || url.protocol === 'https:' ? url.href : null;
  } catch {
    return null;
  }
}

/** The first characters of a text, never half of a surrogate pair. */
export function cutText(text: string, most: number): string {
  if (text.length <= most) return text;
  const cut = text.slice(0, most);
  return /[\uD800-\uDBFF]$/.test(cut) ? cut.slice(0, -1) : cut;
}

/** At most so many characters, the ellipsis for what is missing among them. */
export const shortenText = (text: string, most: number): string =>
  text.length > most ? `${cutText(text, most - 1).trimEnd()}…` : text;

export const oneOf = <T extends string>(value: unknown, choices: readonly T[]): T | undefined =>
  choices.includes(value as T) ? (value as T) : undefined;

/** Reads the items of a list, leaves out those that give nothing and stops at `most`. */
export function collect<T>(
  value: unknown,
  read: (item: unknown) => T | null | undefined,
  most = Number.POSITIVE_INFINITY,
): T[] {
  const items: T[] = [];
  for (const item of asList(value)) {
    if (items.length >= most) break;
    const result = read(item);
    if (result !== null && result !== undefined) items.push(result);
  }
  return items;
}

/** Reads the values of a record, and leaves out those that give nothing. */
export function collectEntries<T>(
  value: unknown,
  read: (item: unknown) => T | null | undefined,
): Record<string, T> {
  const entries: Record<string, T> = {};
  for (const [key, item] of Object.entries(asRecord(value))) {
    const result = read(item);
    // Writing this key would change the prototype instead.
    if (result !== null && result !== undefined && key !== '__proto__') entries[key] = result;
  }
  return entries;
}
