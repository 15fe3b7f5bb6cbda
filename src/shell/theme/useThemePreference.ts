/*
 * Keeps the light or dark theme of the page in step with the user's preference, the system and
 * other windows. The preference is read from device storage into React state, resolved against the
 * system theme, and then written back and applied to the document by one layout effect. Two module
 * variables remember the last preference and whether its write failed, so a later read still gives
 * the right theme when storage does not work.
 */
import { useCallback, useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { mediaMatches } from '../device/probe';

export type Theme = 'light' | 'dark';
export type ThemePreference = Theme | 'system';

const PREFERENCE_KEY = 'tolva-2a-ui-theme';
const CHOSEN_KEY = 'tolva-2a-ui-theme-chosen-r18d';
const darkSystem = '(prefers-color-scheme: dark)';
/** The colours of the browser's own bars. */
const barColors: Record<Theme, string> = { dark: '#000000', light: '#F6F4EF' };

/**
 * Shared by all uses of the hook, and updated by its layout effect. It outlives a component that
 * unmounts, but not a reload of the page.
 */
let lastPreference: ThemePreference = 'dark';
let isStorageBlocked = false;

/**
 * Returns the theme that the user has chosen. A script at the start of the page applies the same
 * rule before anything renders, so change both together.
 */
export function readThemePreference(): ThemePreference {
  const stored = deviceStorage.read(PREFERENCE_KEY);
  if (stored === 'light' || stored === 'dark') return stored;
  // Early versions stored "system" although the user had not chosen it.
  if (stored === 'system') return deviceStorage.read(CHOSEN_KEY) === '1' ? 'system' : 'dark';
  // An empty storage that works means that nothing was chosen, so the theme is dark. If the last
  // write failed, null says nothing about the choice, and the preference in memory is used. An
  // unknown stored value also leads there.
  return stored === null && !isStorageBlocked ? 'dark' : lastPreference;
}

function subscribeToSystem(notify: () => void): () => void {
  // Without media queries there is nothing to follow, but useSyncExternalStore still needs a
  // function that unsubscribes.
  if (!window.matchMedia) return () => {};
  const query = window.matchMedia(darkSystem);
  query.addEventListener('change', notify);
  return () => query.removeEventListener('change', notify);
}

function applyTheme(theme: Theme): void {
  const root = document.documentElement;
  root.dataset.theme = theme;
  root.style.colorScheme = theme;
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', barColors[theme]);
}

export function useThemePreference(): {
  preference: ThemePreference;
  setPreference: (preference: ThemePreference) => void;
  resolved: Theme;
} {
  const [preference, change] = useState(readThemePreference);
  const isSystemDark = useSyncExternalStore(subscribeToSystem, () => mediaMatches(darkSystem));
  const resolved = preference === 'system' ? (isSystemDark ? 'dark' : 'light') : preference;

  // A layout effect runs before the browser paints, so a new theme does not flash in the old
  // colours. It also runs on the first render, which stores the default, and when only the system
  // theme changes.
  useLayoutEffect(() => {
    lastPreference = preference;
    isStorageBlocked = !deviceStorage.write(PREFERENCE_KEY, preference);
    applyTheme(resolved);
  }, [preference, resolved]);

  useEffect(() => {
    const followWindows = ({ key }: StorageEvent) => {
      // Reads through readThemePreference() so that the rule about "system" also holds for a value
      // from another window.
      if (key === PREFERENCE_KEY) change(readThemePreference());
    };
    window.addEventListener('storage', followWindows);
    return () => window.removeEventListener('storage', followWindows);
  }, []);

  const setPreference = useCallback((next: ThemePreference) => {
    // Stored before the preference, which the effect writes later. A window that hears of the new
    // "system" value then finds the mark, and does not take the value for an unchosen one.
    deviceStorage.write(CHOSEN_KEY, '1');
    change(next);
  }, []);
  return { preference, setPreference, resolved };
}
