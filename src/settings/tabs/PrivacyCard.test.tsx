/*
 * Follows one privacy switch through a failed and then a successful save, with a fake store that
 * keeps each save pending until `settle`.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { PrivacyCard } from './PrivacyCard';
import { createSettingsStore, getSwitch, isOn, saveError } from './testing/configSwitches';

beforeEach(() => window.localStorage.clear());
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('resets a privacy switch when saving fails, and confirms a saved change', async () => {
  const { settingsStore, saveConfig, settle } = createSettingsStore({
    privacy: { usageData: true },
  });
  const engine = fakeEngine();
  render(inWorkspace(<PrivacyCard />, { settingsStore, engine: engine.state }));
  fireEvent.click(getSwitch('Private mode'));
  expect(saveConfig).toHaveBeenCalledWith({ privacy: { offTheGrid: true } });
  // Only the clicked row is locked, since each row has its own action and private mode is not
  // stored yet.
  expect([getSwitch('Private mode').disabled, getSwitch('Daily check-in').disabled]).toEqual([
    true,
    false,
  ]);
  await settle(saveError);
  expect(screen.getByRole('alert').textContent).not.toBe('');
  expect([isOn('Private mode'), getSwitch('Private mode').disabled]).toEqual([false, false]);
  // The notice belongs to a successful save only.
  expect(engine.setNotice).not.toHaveBeenCalled();

  fireEvent.click(getSwitch('Private mode'));
  // The new attempt clears the old error before its own result is known.
  expect(screen.queryByRole('alert')).toBeNull();
  await settle();
  // Once stored, private mode locks the usage data row.
  expect([isOn('Private mode'), getSwitch('Anonymized usage data').disabled]).toEqual([true, true]);
  expect(engine.setNotice).toHaveBeenCalledWith('Privacy settings saved');
});
