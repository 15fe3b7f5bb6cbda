export type Language = 'en' | 'ru';

const storageKey = 'tolva.ui.lang';

/** Blocked or empty storage and every unknown value give English. */
export function readStoredLanguage(): Language {
  try {
    return window.localStorage.getItem(storageKey) === 'ru' ? 'ru' : 'en';
  } catch {
    return 'en';
  }
}

export function storeLanguage(language: Language): void {
  try {
    window.localStorage.setItem(storageKey, language);
  } catch {
    // The language then lasts until the page is loaded again.
  }
}

/** Tells of a language that was chosen in another window, until the result is called. */
export function followStoredLanguage(tell: (language: Language) => void): () => void {
  const follow = ({ key }: StorageEvent) => {
    if (key === storageKey) tell(readStoredLanguage());
  };
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}
