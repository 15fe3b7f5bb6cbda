import { cleanDisplayName, replaceAttachmentTags } from '../../i18n/botText';
import { isUsableTime } from '../../i18n/isUsableTime';
import { translate } from '../../i18n/translate';

/**
 * These functions read values that the engine has sent. Texts for people are cleaned up. Ids,
 * names in URLs, paths, hosts and commands stay exactly as sent, or they would no longer match.
 */
export type RawRecord = Record<string, unknown>;

const emptyRecord: RawRecord = Object.freeze({});
const emptyList: readonly unknown[] = Object.freeze([]);

export const isRecord = (value: unknown): value is RawRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const asRecord = (value: unknown): RawRecord => (isRecord(value) ? value : emptyRecord);

/** Returns null for invalid JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Returns an empty record if the text contains none. */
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

/** For names that are shown. `defaultKey` is translated only if the engine sent no text. */
export const asLabel = (value: unknown, defaultKey: string): string =>
  typeof value === 'string' ? cleanDisplayName(value) : translate(defaultKey);

/** For texts of several lines that are shown. Indentation and columns are kept. */
export const asCleanBody = (value: unknown): string =>
  typeof value === 'string' ? replaceAttachmentTags(value).trim() : '';

/** For values that are sent back or compared. They stay exactly as sent. */
export const asSentText = (value: unknown, fallback = ''): string =>
  typeof value === 'string' ? value : fallback;

export const asNumber = (value: unknown, fallback = 0): number =>
  isNumber(value) ? value : fallback;

export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value);

export const numberOrNull = (value: unknown): number | null => (isNumber(value) ? value : null);

export const asTrue = (value: unknown): boolean => value === true;

/** For entries in a list of names. Numbers become texts, and other values become null. */
export const asName = (value: unknown): string | null =>
  nonEmptyText(typeof value === 'number' ? String(value) : value);

/** Does not trim, because ids and keys have to stay as sent. */
export const nonEmptyText = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value : null;

export const isNonBlankText = (value: unknown): value is string =>
  typeof value === 'string' && /\S/.test(value);

/** Trims a name and limits its length, so that it fits on one line. */
export const shortText = (value: unknown, maxLength = 120): string | undefined =>
  (typeof value === 'string' && value.trim().slice(0, maxLength)) || undefined;

export function parseTimestamp(value: unknown): number | null {
  const at = typeof value === 'string' ? Date.parse(value) : value;
  return isUsableTime(at) ? at : null;
}

/** Accepts a number, or a text that contains one. */
export function parseNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return numberOrNull(number);
}

/** Accepts seconds, milliseconds or a date text. Returns milliseconds. */
export function parseTime(value: unknown): number | null {
  const number = parseNumber(value);
  const at = number ?? (typeof value === 'string' ? Date.parse(value) : Number.NaN);
  const ms = number !== null && number < 1e12 ? number * 1000 : at;
  return ms > 0 && isUsableTime(ms) ? ms : null;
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

export const oneOf = <T extends string>(value: unknown, choices: readonly T[]): T | undefined =>
  choices.includes(value as T) ? (value as T) : undefined;

/** Reads the items of a list and leaves out those that return null or undefined. */
export function collect<T>(
  value: unknown,
  read: (item: unknown) => T | null | undefined,
  maxItems = Number.POSITIVE_INFINITY,
): T[] {
  const items: T[] = [];
  for (const item of asList(value)) {
    if (items.length >= maxItems) break;
    const result = read(item);
    if (result !== null && result !== undefined) items.push(result);
  }
  return items;
}

/** Reads the values of a record and leaves out those that return null or undefined. */
export function collectEntries<T>(
  value: unknown,
  read: (item: unknown) => T | null | undefined,
): Record<string, T> {
  const entries: Record<string, T> = {};
  for (const [key, item] of Object.entries(asRecord(value))) {
    const result = read(item);
    // An assignment to this key would change the prototype.
    if (result !== null && result !== undefined && key !== '__proto__') entries[key] = result;
  }
  return entries;
}
