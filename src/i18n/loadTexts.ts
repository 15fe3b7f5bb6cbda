import { learnRussianNouns } from './countedNouns';
import { readStoredLanguage } from './language';
import { addCatalogueTexts, completeCatalogue, isCatalogueComplete } from './tables';

/** The texts of the first screen in the stored language. Await it before the first render. */
export async function loadFirstTexts(): Promise<void> {
  const language = readStoredLanguage();
  try {
    const { default: entries } = await (language === 'ru'
      ? import('virtual:texts/first-ru')
      : import('virtual:texts/first-en'));
    addCatalogueTexts(language, entries);
  } catch {
    // Untranslated texts are better than no page; the whole catalogue follows soon.
  }
}

let loading: Promise<void> | null = null;

/** The whole catalogue in both languages. Call it after the first paint. */
export function loadAllTexts(): Promise<void> {
  if (isCatalogueComplete()) return Promise.resolve();
  loading ??= Promise.all([import('virtual:texts/all'), import('./russianNouns')])
    .then(([{ default: rows }, { russianNouns }]) => {
      learnRussianNouns(russianNouns);
      completeCatalogue(rows);
    })
    .finally(() => {
      loading = null;
    });
  return loading;
}
