import type { Language } from '../../i18n/translate';
import { asList, asRecord, asSentText, isRecord, type RawRecord } from './coerce';

export type BilingualText = Record<Language, string>;

/** A text from the engine or from an author: one for all languages, or one for each language. */
export type CatalogText = string | BilingualText;

/**
 * Returns a text in both languages. In each language, the first field that exists is used, even
 * if it is empty.
 */
export function readBilingualText(
  record: RawRecord,
  russian: string[],
  english: string[],
): BilingualText {
  const first = (names: string[]) =>
    asSentText(names.map((name) => record[name]).find((value) => value != null));
  return { ru: first([...russian, ...english]), en: first([...english, ...russian]) };
}

export const readPrompt = (example: unknown): BilingualText =>
  readBilingualText(asRecord(example), ['prompt_ru', 'prompt'], ['prompt_en', 'prompt']);

/** Each item is a text, or a record with a text for each language. */
export const normalizeCatalogTexts = (list: unknown): CatalogText[] =>
  asList(list).map((item) => (isRecord(item) ? readPrompt(item) : asSentText(item)));
