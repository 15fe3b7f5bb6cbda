import type { CatalogText } from '../engine/records/catalogText';
import { currentLanguage, hasTranslation, translate } from '../i18n/translate';

/** Translates texts that the engine and the authors of bots have written. */

const englishPhrases: Record<string, string> = {
  'Автор Tolva': 'Tolva Author',
  'Только чат': 'Chat only',
  'Закрытая база знаний автора': 'Private author knowledge base',
  'оплата напрямую автору': 'paid directly to author',
  'Оплата напрямую автору': 'Paid directly to author',
  'Tolva предоставляет инфраструктуру доступа': 'Tolva provides access infrastructure',
};

/** Matches a Russian price such as "от 990 ₽/мес", which means "from 990 ₽ a month". */
const price = /^от\s*([€$£₽]?\s*\d+(?:[.,]\d+)?\s*[€$£₽]?)\s*\/\s*(мес|месяц|год|день|нед)\.?$/i;
const periods: Record<string, string> = {
  мес: 'mo',
  месяц: 'mo',
  год: 'yr',
  день: 'day',
  нед: 'wk',
};

/** Translates a text as a whole. Returns null if there is no translation for it. */
export function catalogPhrase(text: string): string | null {
  const phrase = text.trim();
  if (!phrase) return text;
  if (hasTranslation(phrase)) return translate(phrase);
  if (currentLanguage() !== 'en') return null;
  if (Object.hasOwn(englishPhrases, phrase)) return englishPhrases[phrase] ?? null;
  const [, amount, period = ''] = price.exec(phrase) ?? [];
  return amount ? `from ${amount.replace(/\s/g, '')}/${periods[period.toLowerCase()]}` : null;
}

const separator = ' · ';

export function localizeCatalogText(text: string): string {
  if (!text) return '';
  return (
    catalogPhrase(text) ??
    text
      .split(separator)
      .map((part) => catalogPhrase(part) ?? part)
      .join(separator)
  );
}

export const resolveCatalogText = (text: CatalogText): string =>
  localizeCatalogText(typeof text === 'string' ? text : text[currentLanguage()]);

export const localizeExamples = (list: CatalogText[]): string[] =>
  list.map(resolveCatalogText).filter(Boolean);
