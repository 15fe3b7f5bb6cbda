import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { followStoredLanguage, type Language, readStoredLanguage, storeLanguage } from './language';
import { loadAllTexts } from './loadTexts';
import { isCatalogueComplete, subscribeToTexts, textsVersion } from './tables';
import { applyLanguage, translate } from './translate';

interface I18n {
  language: Language;
  setLanguage: (language: Language) => void;
  t: typeof translate;
}

const I18nContext = createContext<I18n | null>(null);

function changeLanguage(language: Language): void {
  applyLanguage(language);
  storeLanguage(language);
}

export function I18nProvider({ children }: { children: ReactNode }) {
  const [language, setShownLanguage] = useState(() => {
    const stored = readStoredLanguage();
    // The screens below translate while they render, before any effect runs.
    applyLanguage(stored);
    return stored;
  });
  const version = useSyncExternalStore(subscribeToTexts, textsVersion);

  const setLanguage = useCallback((next: Language) => {
    const change = () => {
      changeLanguage(next);
      setShownLanguage(next);
    };
    if (isCatalogueComplete()) change();
    // Without the other language's texts the screens would show bare keys for a moment.
    else loadAllTexts().then(change, change);
  }, []);
  useEffect(() => followStoredLanguage(setLanguage), [setLanguage]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `t` with each change of texts lets memoised texts follow
  const value = useMemo<I18n>(
    () => ({ language, setLanguage, t: (key, values) => translate(key, values) }),
    [language, setLanguage, version],
  );
  return <I18nContext.Provider value={value}>{children}</I18nContext.Provider>;
}

export function useI18n(): I18n {
  const value = useContext(I18nContext);
  if (!value) throw new Error('I18nProvider is missing');
  return value;
}
