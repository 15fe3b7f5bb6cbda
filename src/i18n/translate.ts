import { type Language, readStoredLanguage } from './language';
import { formatCountedNoun } from './pluralForms';
import { findText, registerTexts } from './textTables';

export type { Language } from './language';
export type TextValues = Record<string, string | number>;

let activeLanguage: Language = readStoredLanguage();

export const currentLanguage = (): Language => activeLanguage;

/**
 * Sets the language of all texts without updating the screen. Only for `I18nProvider` and
 * workers. Screens change the language with `useI18n()`.
 */
export function applyLanguage(language: Language): void {
  activeLanguage = language;
  if ('document' in globalThis) document.documentElement.lang = language;
}

export const uiLocale = () => (activeLanguage === 'ru' ? 'ru-RU' : 'en-US');

/**
 * Matches a placeholder with the noun after it. Abbreviated nouns such as "min.)" are not
 * inflected.
 */
const placeholderPattern =
  /\{(\w+)\}(?:( (?:extra |memory |more |secret |service |unchanged |[а-я]+ых )?)(\p{L}+)( are)?(?!\p{L}|\.\)))?/gu;

/**
 * Returns the text of a key in the current language and replaces its `{placeholders}` with
 * `values`.
 */
export function translate(key: string, values?: TextValues): string {
  const text = findText(key, activeLanguage) ?? key;
  if (!values) return text;
  return text.replace(
    placeholderPattern,
    (match, name: string, words = '', noun = '', verb = '', index = 0) => {
      const value = Object.hasOwn(values, name) ? values[name] : undefined;
      if (value === undefined) return match;
      // After "из" (of) the noun has the same form for all numbers.
      const isAfterOf = text.slice(0, index).endsWith('из ');
      const inflected = isAfterOf ? words + noun : formatCountedNoun(value, noun, words);
      return value + inflected + (verb && inflected !== words + noun ? ' is' : verb);
    },
  );
}

/**
 * Returns true if the text is a translation key. The engine may send either a key or normal text.
 */
export const hasTranslation = (key: string): boolean => findText(key, activeLanguage) !== undefined;

/** Adds the texts of a module that is loaded on demand. Existing texts are not replaced. */
export function registerTranslations(
  english: Record<string, string>,
  russian: Record<string, string>,
): void {
  registerTexts('en', english);
  registerTexts('ru', russian);
}
