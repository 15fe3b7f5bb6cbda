import { createContext, useContext, useEffect } from 'react';

/** What a page puts into the head of the phone's screen that it stands in. */
export interface BackOverride {
  title: string;
  onBack: () => void;
}

/** Outside of a phone's settings nobody listens. */
export const SettingsBackContext = createContext<(override: BackOverride | null) => void>(() => {});

/** Lets a page that shows one of its details take over the screen's title and its way back. */
export function useSettingsBackOverride(override: BackOverride | null): void {
  const setOverride = useContext(SettingsBackContext);
  useEffect(() => {
    if (!override) return;
    setOverride(override);
    return () => setOverride(null);
  }, [override, setOverride]);
}
