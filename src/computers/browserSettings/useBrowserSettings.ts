/*
 * Holds the settings, the overview of computers and the progress of saving for the component that
 * uses the hook. load reads the config and the overview side by side, while save shows a change
 * first and then patches the config. The two share saveCount, by which a load notices a save that
 * began while it waited, and isShown, which stops late answers from setting state after
 * unmounting.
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

/** Loads the browser settings and the overview of desktops, and saves changes one by one. */
export function useBrowserSettings() {
  const [settings, setSettings] = useState<BrowserSettings | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [overview, setOverview] = useState<ComputersOverview | null>(null);
  const [saveState, setSaveState] = useState<SaveState | null>(null);
  const isShown = useRef(false);
  const saveCount = useRef(0);

  async function load(): Promise<void> {
    const before = saveCount.current;
    // allSettled lets each request fail alone: a rejected overview does not keep the settings from
    // loading, nor the other way round.
    const [config, computers] = await Promise.allSettled([
      readConfigRaw(),
      fetchComputersOverview(),
    ]);
    if (!isShown.current) return;
    setHasFailed(config.status === 'rejected');
    // If the user has changed a setting during the request, the loaded settings are outdated and
    // ignored.
    const isFresh = before === saveCount.current;
    if (isFresh && config.status === 'fulfilled') {
      setSettings(browserSettingsFromConfig(config.value));
    }
    // A failed overview is cleared, whereas settings from an earlier load stay when the config
    // cannot be read.
    setOverview(computers.status === 'fulfilled' ? computers.value : null);
  }

  useEffect(() => {
    // Set here and not only as an initial value, because React's Strict Mode runs the cleanup once
    // and mounts again in development; the flag would otherwise stay false.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  useRefreshOnFocus(load);

  /** Shows the change at once and reverts it if it cannot be saved. */
  async function save(
    key: SettingKey,
    patch: object,
    change: Partial<BrowserSettings> = {},
  ): Promise<boolean> {
    // Raised before the first await, so a load already on its way sees it: one that began at 2
    // finds 3 and skips its settings.
    saveCount.current += 1;
    const before = settings;
    // Before the first load there is nothing to change on screen, but the patch is still sent.
    if (before) setSettings({ ...before, ...change });
    setSaveState({ key, phase: 'saving' });
    try {
      const response = asRecord(await patchConfigRaw(patch));
      if (!isShown.current) return true;
      // Only an answer with one of these sections is read as a config; otherwise the values shown
      // in advance stay.
      if (response.browserEngine || response.features)
        setSettings(browserSettingsFromConfig(response));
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
