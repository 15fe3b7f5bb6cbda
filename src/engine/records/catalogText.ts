import type { Language } from '../../i18n/translate';
import { asList, asRecord, asSentText, isRecord, type RawRecord } from './coerce';

export type InBothLanguages = Record<Language, string>;

/** What engines and authors write: one text for everybody, or one for each language. */
export type CatalogText = string | InBothLanguages;

/** The first of these fields that exists counts, also when it is empty. */
export function readInBoth(
  record: RawRecord,
  russian: string[],
  english: string[],
): InBothLanguages {
  const first = (names: string[]) =>
    asSentText(names.map((name) => record[name]).find((value) => value != null));
  return { ru: first([...russian, ...english]), en: first([...english, ...russian]) };
}

export const readPrompt = (example: unknown): InBothLanguages =>
  readInBoth(asRecord(example), ['prompt_ru', 'prompt'], ['prompt_en', 'prompt']);

/** Lines that are texts, or records with a text for each language. */
export const normalizeCatalogTexts = (list: unknown): CatalogText[] =>
  asList(list).map((item) => (isRecord(item) ? readPrompt(item) : asSentText(item)));
