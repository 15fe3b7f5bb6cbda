import { createContext, useContext, useEffect } from 'react';

/** The title and the Back action that a page sets for the surrounding settings screen. */
export interface BackOverride {
  title: string;
  onBack: () => void;
}

/**
 * Passes the title and the Back action to the surrounding screen. Does nothing if a page is shown
 * outside the settings.
 */
export const SettingsBackContext = createContext<(override: BackOverride | null) => void>(() => {});

/**
 * Replaces the title and the Back action of the surrounding screen while a page shows a detail
 * view.
 */
export function useSettingsBackOverride(override: BackOverride | null): void {
  const setOverride = useContext(SettingsBackContext);
  useEffect(() => {
    if (!override) return;
    setOverride(override);
    return () => setOverride(null);
  }, [override, setOverride]);
}
