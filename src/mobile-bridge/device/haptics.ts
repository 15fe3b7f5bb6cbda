/*
 * Passes vibration requests to the phone if the user's setting and the system's reduced-motion
 * setting both allow it. The user's setting is read once from local storage, then kept in memory
 * and written back on each change.
 */
import type { NativePlatform } from '../nativePlatform';

const HAPTICS_PREF_KEY = 'tolva.mobile.haptics_enabled';

function readPreference(): boolean {
  try {
    // Only the text 'false' turns vibration off, so a missing entry means on.
    return localStorage.getItem(HAPTICS_PREF_KEY) !== 'false';
  } catch {
    return true;
  }
}

export function createHapticsAdapter(haptics: NativePlatform['haptics']) {
  let isEnabled = readPreference();
  // Reduced motion is asked for on each call, so a change applies without a reload.
  const canVibrate = () =>
    isEnabled && !window.matchMedia('(prefers-reduced-motion: reduce)').matches;

  return {
    isEnabled: () => isEnabled,
    setEnabled(enabled: unknown): void {
      isEnabled = Boolean(enabled);
      try {
        localStorage.setItem(HAPTICS_PREF_KEY, String(isEnabled));
      } catch {
        // If the browser's storage is blocked or full, the setting applies only until the page is
        // reloaded.
      }
    },
    async impact(style?: string): Promise<void> {
      const supported = style === 'heavy' || style === 'medium' ? style : 'light';
      if (canVibrate()) await haptics.impact(supported).catch(() => {});
    },
    async notify(kind?: string): Promise<void> {
      const supported = kind === 'error' || kind === 'warning' ? kind : 'success';
      if (canVibrate()) await haptics.notify(supported).catch(() => {});
    },
  };
}
