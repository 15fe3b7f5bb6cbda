import { storedValue } from '../../engine/storedValue';

/**
 * The dictation languages, each under its own name, with the locale for the browser's speech
 * recognition.
 */
export const DICTATION_LANGUAGES = [
  { code: 'auto', label: 'Auto', locale: '' },
  { code: 'ru', label: 'Русский', locale: 'ru-RU' },
  { code: 'en', label: 'English', locale: 'en-US' },
  { code: 'de', label: 'Deutsch', locale: 'de-DE' },
  { code: 'es', label: 'Español', locale: 'es-ES' },
  { code: 'fr', label: 'Français', locale: 'fr-FR' },
  { code: 'it', label: 'Italiano', locale: 'it-IT' },
  { code: 'pt', label: 'Português', locale: 'pt-PT' },
  { code: 'uk', label: 'Українська', locale: 'uk-UA' },
  { code: 'pl', label: 'Polski', locale: 'pl-PL' },
  { code: 'et', label: 'Eesti', locale: 'et-EE' },
  { code: 'fi', label: 'Suomi', locale: 'fi-FI' },
] as const;

const isLanguageCode = (code: string) => DICTATION_LANGUAGES.some((one) => one.code === code);

export const dictationLanguage = storedValue({
  key: 'tolva.dictation.language.v1',
  initial: 'auto',
  read: (text) => (isLanguageCode(text) ? text : undefined),
});

/** Returns the locale of a language. "auto" uses the language of the interface. */
export function dictationLocale(code: string, interfaceLocale: string): string {
  const wanted = code === 'auto' ? interfaceLocale.split('-')[0] : code;
  return DICTATION_LANGUAGES.find((one) => one.code === wanted)?.locale || interfaceLocale;
}
