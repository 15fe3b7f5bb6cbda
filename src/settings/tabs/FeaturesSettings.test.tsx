/*
 * Checks the feature switches against a fake settings store whose saves stay pending until
 * `settle` ends them, so a test can look at the tab during a save. One test follows a failed and
 * then a successful save, the other a reload on window focus.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { normalizeConfig } from '../../engine/records/config';
import type { Store } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { FeaturesSettings } from './FeaturesSettings';
import { createSettingsStore, getSwitch, isOn, saveError } from './testing/configSwitches';

beforeEach(() => window.localStorage.clear());
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('locks the other feature switches while saving, and keeps a feature off on an error', async () => {
  const { settingsStore, saveConfig, settle } = createSettingsStore({ features: {} });
  render(inWorkspace(<FeaturesSettings />, { settingsStore }));
  // The config names no feature, yet two switches are on: defaults are filled in before the tab
  // reads them, as it shows only a stored `true` as on.
  expect(['Skills', 'Thread tabs', 'Suggested replies'].map(isOn)).toEqual([true, false, true]);
  fireEvent.click(getSwitch('Thread tabs'));
  expect(saveConfig).toHaveBeenCalledWith({ features: { threadTabs: true } });
  expect(getSwitch('Skills').disabled).toBe(true);
  await settle(saveError);
  expect(screen.getByRole('alert').textContent).not.toBe('');
  expect(isOn('Thread tabs')).toBe(false);

  fireEvent.click(getSwitch('Thread tabs'));
  await settle();
  expect(screen.getByRole('status').textContent).toBe('Feature saved in the Tolva configuration.');
  expect(isOn('Thread tabs')).toBe(true);
});

it('reloads the features when the window gets focus', async () => {
  const { settingsStore } = createSettingsStore({ features: {} });
  render(inWorkspace(<FeaturesSettings />, { settingsStore }));
  const config = normalizeConfig({ features: { skillBurger: false } });
  // The mock must write to the store, because the tab renders from there and not from the
  // promise's result.
  vi.mocked(settingsStore.loadConfig).mockImplementation(async () => {
    (settingsStore as unknown as Store<object>).set({ config });
    return config;
  });
  expect(isOn('Skills')).toBe(true);
  await act(async () => window.dispatchEvent(new Event('focus')));
  expect(isOn('Skills')).toBe(false);
});
