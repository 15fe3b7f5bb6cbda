import type { Language } from './language';
import replaceableRows from './replaceable.json';

export type TextEntry = [key: string, text: string];
/** The Russian text stands only where it differs from the key. */
export type TextRow = [key: string, english: string, russian?: string];

const tables: Record<Language, Map<string, string>> = { en: new Map(), ru: new Map() };

/** The only catalogue texts that a module may replace when it registers its own. */
const replaceable = new Set(replaceableRows.map(([key]) => key));
const replaced: Record<Language, Set<string>> = { en: new Set(), ru: new Set() };

/** Keys that were shown untranslated, in that language, before the whole catalogue was there. */
const missed = new Map<string, Language>();
let isComplete = false;

let version = 0;
const listeners = new Set<() => void>();

export function findText(key: string, language: Language): string | undefined {
  const text = tables[language].get(key) ?? tables.en.get(key);
  if (text === undefined && !isComplete) missed.set(key, language);
  return text;
}

export function addCatalogueTexts(language: Language, entries: readonly TextEntry[]): void {
  for (const [key, text] of entries) {
    if (!replaced[language].has(key)) tables[language].set(key, text);
  }
}

/** Takes the whole catalogue and tells the screens when one of them shows a text without it. */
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
  const isOutdated = [...missed].some(
    ([key, language]) => (tables[language].get(key) ?? key) !== key,
  );
  missed.clear();
  if (!isOutdated) return;
  version += 1;
  for (const listener of [...listeners]) listener();
}

/** All texts of a language, for a worker that has to say something. */
export const textsOf = (language: Language): TextEntry[] => [...tables[language]];

export const isCatalogueComplete = () => isComplete;

export function registerTexts(language: Language, texts: Record<string, string>): void {
  for (const [key, text] of Object.entries(texts)) {
    if (replaceable.has(key)) replaced[language].add(key);
    else if (tables[language].has(key)) continue;
    tables[language].set(key, text);
  }
}

/** Grows when texts that stand on a screen have changed under it. */
export const textsVersion = () => version;

export function subscribeToTexts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
