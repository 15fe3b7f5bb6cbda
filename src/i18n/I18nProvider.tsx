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
import {
  type Language,
  readStoredLanguage,
  storeLanguage,
  subscribeToStoredLanguage,
} from './language';
import { loadAllTexts } from './loadTexts';
import { getTextsVersion, isCatalogueComplete, subscribeToTexts } from './textTables';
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
    // Applied here and not in an effect, because the child components translate while they
    // render.
    applyLanguage(stored);
    return stored;
  });
  const version = useSyncExternalStore(subscribeToTexts, getTextsVersion);

  const setLanguage = useCallback((newLanguage: Language) => {
    const change = () => {
      changeLanguage(newLanguage);
      setShownLanguage(newLanguage);
    };
    if (isCatalogueComplete()) change();
    // Loads the texts of the other language first. Otherwise the screens would briefly show text
    // keys.
    else loadAllTexts().then(change, change);
  }, []);
  useEffect(() => subscribeToStoredLanguage(setLanguage), [setLanguage]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: when the texts change, a new `t` updates memoised texts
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
