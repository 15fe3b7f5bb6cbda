/*
 * Renders the privacy, features and general settings cards and drives them as a user would. The
 * first two save through a mocked settings store, whose saves stay pending until the test settles
 * them, so the locked state in between can be checked. The general card keeps its choices in local
 * storage and reads microphones from a stubbed `navigator`.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { normalizeConfig } from '../../engine/records/config';
import { createStore, type Store } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import type { SettingsStore } from '../../shell/stores/types';
import { FeaturesSettings } from './FeaturesSettings';
import { GeneralPrefsCard } from './GeneralPrefsCard';
import { PrivacyCard } from './PrivacyCard';

beforeEach(() => window.localStorage.clear());
// Unmounts before the globals are restored, so that effect cleanups still see the stubbed
// `navigator`.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** Mocks an engine that saves or rejects changes. */
function createSettingsStore(answer: object) {
  const store = createStore({ config: normalizeConfig(answer), configError: null });
  // Does nothing until `saveConfig` is called. Each save replaces it, so `settle` finishes the
  // latest save only.
  let settle: (failure?: Error) => void = () => {};
  const saveConfig = vi.fn(
    (change: object) =>
      new Promise<void>((resolve, reject) => {
        settle = (failure) => {
          if (failure) return reject(failure);
          // The saved change becomes the whole new config, with the rest filled in by
          // `normalizeConfig`. Settings from the first answer are not merged in.
          store.set({ config: normalizeConfig(change) });
          resolve();
        };
      }),
  );
  const settingsStore = { ...store, loadConfig: vi.fn(), saveConfig } as unknown as SettingsStore;
  return {
    settingsStore,
    saveConfig,
    // `act` lets React apply the updates that follow the settled promise before the test goes on.
    settle: (failure?: Error) => act(async () => settle(failure)),
  };
}

const getSwitch = (name: string) => screen.getByRole<HTMLButtonElement>('switch', { name });
const isOn = (name: string) => getSwitch(name).getAttribute('aria-checked') === 'true';
const saveError = new EngineError('The disk is full.', 507, 'disk_full');

it('resets a privacy switch when saving fails, and confirms a saved change', async () => {
  const { settingsStore, saveConfig, settle } = createSettingsStore({
    privacy: { usageData: true },
  });
  const engine = fakeEngine();
  render(inWorkspace(<PrivacyCard />, { settingsStore, engine: engine.state }));
  fireEvent.click(getSwitch('Private mode'));
  expect(saveConfig).toHaveBeenCalledWith({ privacy: { offTheGrid: true } });
  // Privacy locks only the switch being saved, unlike the features below, where a save locks the
  // other switches too.
  expect([getSwitch('Private mode').disabled, getSwitch('Daily check-in').disabled]).toEqual([
    true,
    false,
  ]);
  await settle(saveError);
  expect(screen.getByRole('alert').textContent).not.toBe('');
  expect([isOn('Private mode'), getSwitch('Private mode').disabled]).toEqual([false, false]);
  expect(engine.setNotice).not.toHaveBeenCalled();

  fireEvent.click(getSwitch('Private mode'));
  // A new attempt removes the old error at once, before the save has finished.
  expect(screen.queryByRole('alert')).toBeNull();
  await settle();
  // Once private mode is saved, the switch for usage data is locked.
  expect([isOn('Private mode'), getSwitch('Anonymized usage data').disabled]).toEqual([true, true]);
  expect(engine.setNotice).toHaveBeenCalledWith('Privacy settings saved');
});

it('locks the other feature switches while saving, and keeps a feature off on an error', async () => {
  const { settingsStore, saveConfig, settle } = createSettingsStore({ features: {} });
  render(inWorkspace(<FeaturesSettings />, { settingsStore }));
  // An empty `features` object shows the defaults: skills and suggested replies are on, thread
  // tabs are off.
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
  // The new config must reach the store, because the switches show what the store holds. The mock
  // is set after rendering, so the first check still sees the defaults.
  vi.mocked(settingsStore.loadConfig).mockImplementation(async () => {
    (settingsStore as unknown as Store<object>).set({ config });
    return config;
  });
  expect(isOn('Skills')).toBe(true);
  await act(async () => window.dispatchEvent(new Event('focus')));
  expect(isOn('Skills')).toBe(false);
});

const microphone = (deviceId: string, label = '') => ({ kind: 'audioinput', deviceId, label });

async function showPrefs(enumerateDevices?: () => Promise<object[]>) {
  // Without `enumerateDevices` there is no `mediaDevices` at all, which the card reports as
  // unsupported. The `EventTarget` lets the test send `devicechange`.
  const mediaDevices = enumerateDevices && Object.assign(new EventTarget(), { enumerateDevices });
  vi.stubGlobal('navigator', { mediaDevices, language: 'en' });
  // The async `act` waits for the first device list, so callers can check the options right away.
  await act(async () => void render(inWorkspace(<GeneralPrefsCard />)));
  return { mediaDevices, select: screen.getByRole<HTMLSelectElement>('combobox') };
}

const choose = (select: HTMLSelectElement, value: string) =>
  fireEvent.change(select, { target: { value } });

it('updates the microphone list when devices change, and keeps the saved choice', async () => {
  let devices = [microphone('desk', 'Desk'), microphone('hidden')];
  const { mediaDevices, select } = await showPrefs(async () => devices);
  // A microphone without a label is named by its position: "hidden" is second in the list, so it
  // becomes "Microphone 2".
  expect([...select.options].map(({ text }) => text)).toEqual([
    'System default',
    'Desk',
    'Microphone 2',
  ]);
  choose(select, 'desk');
  expect(select.value).toBe('desk');

  devices = [microphone('hidden')];
  await act(async () => void mediaDevices?.dispatchEvent(new Event('devicechange')));
  // The select falls back to the system default, but the stored id stays, so the choice is not
  // lost while the device is unplugged.
  expect(select.value).toBe('');
  expect(screen.getByText(/saved microphone is not connected/)).toBeTruthy();
  expect(window.localStorage.getItem('tolva.general.microphone')).toBe('desk');
});

it('explains why the microphone list is unavailable, and reloads it on "Retry"', async () => {
  const { select } = await showPrefs();
  expect(select.disabled).toBe(true);
  expect(screen.getByText(/does not expose the device list/)).toBeTruthy();
  // Removes the first card, since `getByRole` fails when it finds two select boxes.
  cleanup();
  // The first read fails and the later ones return an empty list, so "Retry" moves the card from
  // the error to the message that nothing was found.
  const read = vi.fn().mockRejectedValueOnce(new Error('busy')).mockResolvedValue([]);
  await showPrefs(read);
  await act(async () => screen.getByRole('button', { name: 'Retry' }).click());
  expect(screen.getByText(/No microphones found/)).toBeTruthy();
});

it('keeps showing the stored choice when the device cannot save a new one', async () => {
  await showPrefs(async () => [microphone('desk', 'Desk')]);
  // Makes writing fail while reading still works, as when the storage is full.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  fireEvent.click(screen.getByRole('button', { name: 'Bot color' }));
  expect(screen.getByRole('alert').textContent).toBe('Could not save this setting on this device.');
  // The old color must stay pressed, because the new one was not stored.
  expect(screen.getByRole('button', { name: 'Tolva Gold', pressed: true })).toBeTruthy();
  full.mockRestore();
  fireEvent.click(screen.getByRole('button', { name: 'Bot color' }));
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByRole('button', { name: 'Bot color', pressed: true })).toBeTruthy();
});
