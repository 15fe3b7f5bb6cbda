import { toCyrillic } from '../../i18n/toCyrillic';
import { toLatin } from '../../i18n/toLatin';
import { uiLocale } from '../../i18n/translate';

/** Capitals, accents and ё fold away; whatever is no letter or digit parts words. */
export const normalizeSearchText = (text: string): string =>
  text
    .toLocaleLowerCase(uiLocale())
    .replaceAll('ё', 'е')
    .normalize('NFD')
    .replace(/и\u0306/g, 'й')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zа-я0-9]+/g, ' ')
    .trim();

/** The query as it was typed, and as it reads in the other alphabet. */
export function searchVariants(query: string): string[] {
  const normal = normalizeSearchText(query);
  return [...new Set([normal, toCyrillic(normal), toLatin(normal)])].filter(Boolean);
}

type Field = string | null | undefined;

/** What a query is looked for in. Made once for a record that is searched with each keystroke. */
export interface Haystack {
  text: string;
  latin: string;
}

export function makeHaystack(...fields: Field[]): Haystack {
  const text = normalizeSearchText(fields.filter(Boolean).join(' '));
  return { text, latin: toLatin(text) };
}

/** An empty list of variants matches everything. */
export const matchesHaystack = (variants: string[], { text, latin }: Haystack): boolean =>
  variants.length === 0 ||
  variants.some((variant) => text.includes(variant) || latin.includes(variant));

export const matchesSearch = (query: string, ...fields: Field[]): boolean =>
  matchesHaystack(searchVariants(query), makeHaystack(...fields));
