import { nounAfter } from './countedNouns';
import { type Language, readStoredLanguage } from './language';
import { findText, registerTexts } from './tables';

export type { Language } from './language';
export type TextValues = Record<string, string | number>;

let current: Language = readStoredLanguage();

export const currentLanguage = (): Language => current;

/** Only for the provider and for workers: screens change the language through `useI18n()`. */
export function applyLanguage(language: Language): void {
  current = language;
  if ('document' in globalThis) document.documentElement.lang = language;
}

/** The locale for the platform's number and date formats. */
export const uiLocale = () => (current === 'ru' ? 'ru-RU' : 'en-US');

/** A shortened noun, which ends with a full stop inside the brackets, has no other forms. */
const place =
  /\{(\w+)\}(?:( (?:memory |more |secret |service |unchanged |[а-я]+ых )?)(\p{L}+)( are)?(?!\p{L}|\.\)))?/gu;

/** The text of a key in the current language, with its `{placeholders}` filled from `values`. */
export function translate(key: string, values?: TextValues): string {
  const text = findText(key, current) ?? key;
  if (!values) return text;
  return text.replace(place, (whole, name: string, gap = '', noun = '', verb = '', at = 0) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (value === undefined) return whole;
    // "Three of" so many asks for one form, whatever their number.
    const isPart = text.slice(0, at).endsWith('из ');
    const counted = isPart ? gap + noun : nounAfter(value, noun, gap);
    return value + counted + (verb && counted !== gap + noun ? ' is' : verb);
  });
}

/** Tells a text of the catalogue from free text that came from the engine. */
export const hasTranslation = (key: string): boolean => findText(key, current) !== undefined;

/** Adds the texts of a module that is loaded on demand. Texts that exist stay as they are. */
export function registerTranslations(
  english: Record<string, string>,
  russian: Record<string, string>,
): void {
  registerTexts('en', english);
  registerTexts('ru', russian);
}
