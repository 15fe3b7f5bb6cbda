import { asList, asRecord, isRecord } from '../engine/records/coerce';
import { currentLanguage, hasTranslation, translate } from '../i18n/translate';

/** What the engine and the authors of bots write, in the language of the interface. */

const phrasesInEnglish: Record<string, string> = {
  'Автор Tolva': 'Tolva Author',
  'Только чат': 'Chat only',
  'Закрытая база знаний автора': 'Private author knowledge base',
  'оплата напрямую автору': 'paid directly to author',
  'Оплата напрямую автору': 'Paid directly to author',
  'Tolva предоставляет инфраструктуру доступа': 'Tolva provides access infrastructure',
};

/** "от 990 ₽/мес" */
const price = /^от\s*([€$£₽]?\s*\d+(?:[.,]\d+)?\s*[€$£₽]?)\s*\/\s*(мес|месяц|год|день|нед)\.?$/i;
const periods: Record<string, string> = {
  мес: 'mo',
  месяц: 'mo',
  год: 'yr',
  день: 'day',
  нед: 'wk',
};

/** A text that is known as a whole; null for any other. */
export function catalogPhrase(text: string): string | null {
  const phrase = text.trim();
  if (!phrase) return text;
  if (hasTranslation(phrase)) return translate(phrase);
  if (currentLanguage() !== 'en') return null;
  if (Object.hasOwn(phrasesInEnglish, phrase)) return phrasesInEnglish[phrase] ?? null;
  const [, amount, period = ''] = price.exec(phrase) ?? [];
  return amount ? `from ${amount.replace(/\s/g, '')}/${periods[period.toLowerCase()]}` : null;
}

const separator = ' · ';

export function localizeCatalogText(text: unknown): string {
  if (typeof text !== 'string' || !text) return '';
  return (
    catalogPhrase(text) ??
    text
      .split(separator)
      .map((part) => catalogPhrase(part) ?? part)
      .join(separator)
  );
}

/** The first of these fields that exists, also when it is empty. */
export function fieldInLanguage(record: unknown, russian: string[], english: string[]): string {
  const fields = asRecord(record);
  const names = currentLanguage() === 'ru' ? [...russian, ...english] : [...english, ...russian];
  const name = names.find((one) => fields[one] !== undefined && fields[one] !== null);
  return localizeCatalogText(name && fields[name]);
}

export const localizePrompt = (example: unknown): string =>
  fieldInLanguage(example, ['prompt_ru', 'prompt'], ['prompt_en', 'prompt']);

/** Lines that are texts, or records with a text for each language. */
export const localizeExamples = (list: unknown): string[] =>
  asList(list)
    .map((item) => (isRecord(item) ? localizePrompt(item) : localizeCatalogText(item)))
    .filter(Boolean);
