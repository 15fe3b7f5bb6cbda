import { useEffect, useRef, useState } from 'react';
import { type ComputersOverview, fetchComputersOverview } from '../../engine/computersOverview';
import { patchConfigRaw, readConfigRaw } from '../../engine/endpoints/rawConfig';
import { asRecord } from '../../engine/records/coerce';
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

  async function load(): Promise<void> {
    const [config, computers] = await Promise.allSettled([
      readConfigRaw(),
      fetchComputersOverview(),
    ]);
    if (!isShown.current) return;
    setHasFailed(config.status === 'rejected');
    if (config.status === 'fulfilled') setSettings(browserSettingsFromConfig(config.value));
    setOverview(computers.status === 'fulfilled' ? computers.value : null);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: loaded when it opens
  useEffect(() => {
    isShown.current = true;
    void load();
    return () => {
      isShown.current = false;
    };
  }, []);

  /** Shows the change at once and takes it back when it could not be saved. */
  async function save(
    key: SettingKey,
    patch: object,
    change: Partial<BrowserSettings> = {},
  ): Promise<boolean> {
    const before = settings;
    if (before) setSettings({ ...before, ...change });
    setSaveState({ key, phase: 'saving' });
    try {
      const answer = asRecord(await patchConfigRaw(patch));
      if (!isShown.current) return true;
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
