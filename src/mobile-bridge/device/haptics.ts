import type { NativePlatform } from '../native';

const HAPTICS_PREF_KEY = 'tolva.mobile.haptics_enabled';

function readPreference(): boolean {
  try {
    return localStorage.getItem(HAPTICS_PREF_KEY) !== 'false';
  } catch {
    return true;
  }
}

export function createHapticsAdapter(haptics: NativePlatform['haptics']) {
  let isEnabled = readPreference();
  const isWanted = () =>
    isEnabled && !window.matchMedia('(prefers-reduced-motion: reduce)').matches;

  return {
    isEnabled: () => isEnabled,
    setEnabled(next: unknown): void {
      isEnabled = Boolean(next);
      try {
        localStorage.setItem(HAPTICS_PREF_KEY, String(isEnabled));
      } catch {
        // Then it holds for this page.
      }
    },
    async impact(style?: string): Promise<void> {
      const known = style === 'heavy' || style === 'medium' ? style : 'light';
      if (isWanted()) await haptics.impact(known).catch(() => {});
    },
    async notify(kind?: string): Promise<void> {
      const known = kind === 'error' || kind === 'warning' ? kind : 'success';
      if (isWanted()) await haptics.notify(known).catch(() => {});
    },
  };
}
