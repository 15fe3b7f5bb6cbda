/*
 * Tests the chat preferences together with the microphone picker inside them. `showPrefs` replaces
 * `navigator` with a stub, so each test decides what the device list returns or whether it exists.
 * Choices go to the real `localStorage`, which is cleared before each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { GeneralPrefsCard } from './GeneralPrefsCard';

beforeEach(() => window.localStorage.clear());
afterEach(() => {
  // Unmounts first, so that effect cleanups still run against the stubbed `navigator`.
  cleanup();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const microphone = (deviceId: string, label = '') => ({ kind: 'audioinput', deviceId, label });

/**
 * Without an argument `mediaDevices` is undefined, which is the unsupported case. Otherwise it is
 * a real `EventTarget`, so a test can dispatch `devicechange` on it.
 */
async function showPrefs(enumerateDevices?: () => Promise<object[]>) {
  const mediaDevices = enumerateDevices && Object.assign(new EventTarget(), { enumerateDevices });
  vi.stubGlobal('navigator', { mediaDevices, language: 'en' });
  // The async `act` lets the first device read settle before the select is looked up.
  await act(async () => void render(inWorkspace(<GeneralPrefsCard />)));
  return { mediaDevices, select: screen.getByRole<HTMLSelectElement>('combobox') };
}

const choose = (select: HTMLSelectElement, value: string) =>
  fireEvent.change(select, { target: { value } });

it('updates the microphone list when devices change, and keeps the saved choice', async () => {
  // The callback reads this variable on each call, so a later assignment changes the next list.
  // The second device has no label and is at index 1, hence "Microphone 2".
  let devices = [microphone('desk', 'Desk'), microphone('hidden')];
  const { mediaDevices, select } = await showPrefs(async () => devices);
  expect([...select.options].map(({ text }) => text)).toEqual([
    'System default',
    'Desk',
    'Microphone 2',
  ]);
  choose(select, 'desk');
  expect(select.value).toBe('desk');

  devices = [microphone('hidden')];
  await act(async () => void mediaDevices?.dispatchEvent(new Event('devicechange')));
  // The select falls back to the default, but the stored id stays for when the device returns.
  expect(select.value).toBe('');
  expect(screen.getByText(/saved microphone is not connected/)).toBeTruthy();
  expect(window.localStorage.getItem('tolva.general.microphone')).toBe('desk');
});

it('explains why the microphone list is unavailable, and reloads it on "Retry"', async () => {
  const { select } = await showPrefs();
  expect(select.disabled).toBe(true);
  expect(screen.getByText(/does not expose the device list/)).toBeTruthy();
  // Two mounted cards would make the `combobox` lookup ambiguous.
  cleanup();
  const read = vi.fn().mockRejectedValueOnce(new Error('busy')).mockResolvedValue([]);
  await showPrefs(read);
  await act(async () => screen.getByRole('button', { name: 'Retry' }).click());
  expect(screen.getByText(/No microphones found/)).toBeTruthy();
});

it('keeps showing the stored choice when the device cannot save a new one', async () => {
  await showPrefs(async () => [microphone('desk', 'Desk')]);
  // The methods of `localStorage` live on the prototype, so the spy goes there.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  fireEvent.click(screen.getByRole('button', { name: 'Bot color' }));
  expect(screen.getByRole('alert').textContent).toBe('Could not save this setting on this device.');
  expect(screen.getByRole('button', { name: 'Tolva Gold', pressed: true })).toBeTruthy();
  full.mockRestore();
  fireEvent.click(screen.getByRole('button', { name: 'Bot color' }));
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByRole('button', { name: 'Bot color', pressed: true })).toBeTruthy();
});
