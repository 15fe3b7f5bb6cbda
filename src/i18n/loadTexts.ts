import { readStoredLanguage } from './language';
import { setRussianNouns } from './pluralForms';
import { addCatalogueTexts, completeCatalogue, isCatalogueComplete } from './textTables';

/** Loads the texts of the first screen in the stored language. Await it before the first render. */
export async function loadFirstTexts(): Promise<void> {
  const language = readStoredLanguage();
  try {
    const { default: entries } = await (language === 'ru'
      ? import('virtual:texts/first-ru')
      : import('virtual:texts/first-en'));
    addCatalogueTexts(language, entries);
  } catch {
    // The page works without these texts, and all texts load soon afterwards.
  }
}

let loading: Promise<void> | null = null;

/** Loads all texts in both languages. Call it after the first render. */
export function loadAllTexts(): Promise<void> {
  if (isCatalogueComplete()) return Promise.resolve();
  loading ??= Promise.all([import('virtual:texts/all'), import('./russianNouns')])
    .then(([{ default: rows }, { russianNouns }]) => {
      setRussianNouns(russianNouns);
      completeCatalogue(rows);
    })
    .finally(() => {
      loading = null;
    });
  return loading;
}
