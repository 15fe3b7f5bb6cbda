export type Language = 'en' | 'ru';

const storageKey = 'tolva.ui.lang';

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
    // If the language cannot be stored, it applies only until the page is reloaded.
  }
}

/**
 * Calls the listener when another window changes the language. Returns a function that
 * unsubscribes.
 */
export function subscribeToStoredLanguage(listener: (language: Language) => void): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key === storageKey) listener(readStoredLanguage());
  };
  window.addEventListener('storage', onStorage);
  return () => window.removeEventListener('storage', onStorage);
}
