import type { Language } from './language';
import replaceableRows from './replaceable.json';

export type TextEntry = [key: string, text: string];
/** The Russian text is present only if it differs from the key. */
export type TextRow = [key: string, english: string, russian?: string];

const tables: Record<Language, Map<string, string>> = { en: new Map(), ru: new Map() };

/**
 * The keys of the texts that a module may replace with its own version. All other texts are
 * fixed.
 */
const replaceableKeys = new Set(replaceableRows.map(([key]) => key));
const replacedKeys: Record<Language, Set<string>> = { en: new Set(), ru: new Set() };

/** The keys that were displayed untranslated before all texts had loaded, with their language. */
const missingKeys = new Map<string, Language>();
let isComplete = false;

let version = 0;
const listeners = new Set<() => void>();

export function findText(key: string, language: Language): string | undefined {
  const text = tables[language].get(key) ?? tables.en.get(key);
  if (text === undefined && !isComplete) missingKeys.set(key, language);
  return text;
}

export function addCatalogueTexts(language: Language, entries: readonly TextEntry[]): void {
  for (const [key, text] of entries) {
    if (!replacedKeys[language].has(key)) tables[language].set(key, text);
  }
}

/**
 * Adds all texts, and notifies the screens if one of them displays a key whose text was missing.
 */
export function completeCatalogue(rows: readonly TextRow[]): void {
  addCatalogueTexts(
    'en',
    rows.map(([key, english]) => [key, english]),
  );
  addCatalogueTexts(
    'ru',
    rows.map(([key, , russian]) => [key, russian ?? key]),
  );
  isComplete = true;
  const isOutdated = [...missingKeys].some(
    ([key, language]) => (tables[language].get(key) ?? key) !== key,
  );
  missingKeys.clear();
  if (isOutdated) renderTextsAgain();
}

export function renderTextsAgain(): void {
  version += 1;
  for (const listener of [...listeners]) listener();
}

/** Returns all texts of a language, for workers that translate on their own. */
export const getTexts = (language: Language): TextEntry[] => [...tables[language]];

export const isCatalogueComplete = () => isComplete;

export function registerTexts(language: Language, texts: Record<string, string>): void {
  for (const [key, text] of Object.entries(texts)) {
    if (replaceableKeys.has(key)) replacedKeys[language].add(key);
    else if (tables[language].has(key)) continue;
    tables[language].set(key, text);
  }
}

/**
 * Returns a number that increases when texts on the screen have changed, so that the screens
 * render again.
 */
export const getTextsVersion = () => version;

export function subscribeToTexts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
