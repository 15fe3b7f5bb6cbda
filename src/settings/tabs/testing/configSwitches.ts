/*
 * Helpers for testing settings switches against a mocked store. A click calls `saveConfig`, which
 * stays pending until the test calls `settle`, with an error to reject the save or without one to
 * store it.
 */
import { act, screen } from '@testing-library/react';
import { vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { normalizeConfig } from '../../../engine/records/config';
import { createStore } from '../../../engine/store';
import type { SettingsStore } from '../../../shell/stores/types';

/** Mocks an engine that saves or rejects changes. */
export function createSettingsStore(answer: object) {
  const store = createStore({ config: normalizeConfig(answer), configError: null });
  let settle: (failure?: Error) => void = () => {};
  const saveConfig = vi.fn(
    (change: object) =>
      new Promise<void>((resolve, reject) => {
        // Replaced by each save, so only the latest one can be settled.
        settle = (failure) => {
          if (failure) return reject(failure);
          // Updates the store before resolving, so code waiting for the save already finds the new
          // config.
          store.set({ config: normalizeConfig(change) });
          resolve();
        };
      }),
  );
  const settingsStore = { ...store, loadConfig: vi.fn(), saveConfig } as unknown as SettingsStore;
  return {
    settingsStore,
    saveConfig,
    settle: (failure?: Error) => act(async () => settle(failure)),
  };
}

export const getSwitch = (name: string) => screen.getByRole<HTMLButtonElement>('switch', { name });
export const isOn = (name: string) => getSwitch(name).getAttribute('aria-checked') === 'true';
export const saveError = new EngineError('The disk is full.', 507, 'disk_full');
