/*
 * Keeps the browser settings in React state, read from the raw config, next to an overview of the
 * desktops. Loading fetches both in parallel and lets either one fail alone. Saving goes the other
 * way: the change is shown first, then the patch is sent, and the answer confirms it or the
 * earlier settings come back. A counter of saves links the two paths, so that a slow load can't
 * overwrite a newer change.
 */
import { useEffect, useRef, useState } from 'react';
import { type ComputersOverview, fetchComputersOverview } from '../../engine/computersOverview';
import { patchConfigRaw, readConfigRaw } from '../../engine/endpoints/rawConfig';
import { asRecord } from '../../engine/records/coerce';
import { useRefreshOnFocus } from '../../shell/kit/useRefreshOnFocus';
import { type BrowserSettings, browserSettingsFromConfig } from './browserSettings';

export type SettingKey = 'browser' | 'idle' | 'proxy' | 'lan' | 'engine';

export interface SaveState {
  key: SettingKey;
  phase: 'saving' | 'saved' | 'error';
}

/** The settings of the bots' browser, saved one by one, and what is known of the desktops. */
export function useBrowserSettings() {
  const [settings, setSettings] = useState<BrowserSettings | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [overview, setOverview] = useState<ComputersOverview | null>(null);
  const [saveState, setSaveState] = useState<SaveState | null>(null);
  const isShown = useRef(false);
  // Goes up when a save starts, not when it ends, so a load already under way drops the config it
  // read.
  const saves = useRef(0);

  async function load(): Promise<void> {
    const before = saves.current;
    const [config, computers] = await Promise.allSettled([
      readConfigRaw(),
      fetchComputersOverview(),
    ]);
    if (!isShown.current) return;
    setHasFailed(config.status === 'rejected');
    // What was read before a change knows nothing of it.
    const isFresh = before === saves.current;
    if (isFresh && config.status === 'fulfilled') {
      setSettings(browserSettingsFromConfig(config.value));
    }
    // A failed overview clears the old one, whereas a failed config read keeps the settings and
    // only sets `hasFailed`.
    setOverview(computers.status === 'fulfilled' ? computers.value : null);
  }

  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  useRefreshOnFocus(load);

  /** Shows the change at once and takes it back when it could not be saved. */
  async function save(
    key: SettingKey,
    patch: object,
    change: Partial<BrowserSettings> = {},
  ): Promise<boolean> {
    saves.current += 1;
    const before = settings;
    if (before) setSettings({ ...before, ...change });
    setSaveState({ key, phase: 'saving' });
    try {
      const answer = asRecord(await patchConfigRaw(patch));
      // The result tells whether the save worked, so it is true even when nobody is left to see
      // it.
      if (!isShown.current) return true;
      // An answer with neither part is not read as a config; the values shown in advance then
      // stay.
      if (answer.browserEngine || answer.features) setSettings(browserSettingsFromConfig(answer));
      setSaveState({ key, phase: 'saved' });
      return true;
    } catch {
      if (!isShown.current) return false;
      setSettings(before);
      setSaveState({ key, phase: 'error' });
      return false;
    }
  }

  return { settings, hasFailed, overview, saveState, load, save };
}

export type BrowserSettingsStore = ReturnType<typeof useBrowserSettings>;
