import { toCyrillic } from '../../i18n/toCyrillic';
import { toLatin } from '../../i18n/toLatin';
import { uiLocale } from '../../i18n/translate';

/**
 * Removes differences in case, accents and the letter ё. All characters except letters and digits
 * become spaces.
 */
export const normalizeSearchText = (text: string): string =>
  text
    .toLocaleLowerCase(uiLocale())
    .replaceAll('ё', 'е')
    .normalize('NFD')
    .replace(/и\u0306/g, 'й')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zа-я0-9]+/g, ' ')
    .trim();

/** Returns the query as it was typed and transliterated to the other alphabet. */
export function searchVariants(query: string): string[] {
  const normal = normalizeSearchText(query);
  return [...new Set([normal, toCyrillic(normal), toLatin(normal)])].filter(Boolean);
}

type Field = string | null | undefined;

/** Normalized text to search in. Create it once for a record that every keystroke searches. */
export interface Haystack {
  text: string;
  latin: string;
}

export function makeHaystack(...fields: Field[]): Haystack {
  const text = normalizeSearchText(fields.filter(Boolean).join(' '));
  return { text, latin: toLatin(text) };
}

/**
 * Whether the text contains one of the variants of the query. An empty list of variants matches
 * every text.
 */
export const matchesHaystack = (variants: string[], { text, latin }: Haystack): boolean =>
  variants.length === 0 ||
  variants.some((variant) => text.includes(variant) || latin.includes(variant));

export const matchesSearch = (query: string, ...fields: Field[]): boolean =>
  matchesHaystack(searchVariants(query), makeHaystack(...fields));
