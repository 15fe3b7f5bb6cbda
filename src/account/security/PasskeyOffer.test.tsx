import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Session } from '../../engine/records/types';
import type { Device } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { listPasskeys } from '../passkeys/listPasskeys';
import { PasskeyOffer } from './PasskeyOffer';

vi.mock('../passkeys/listPasskeys');
beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  vi.mocked(listPasskeys).mockResolvedValue({ items: [], supported: true, rpId: '' } as never);
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('waits with the offer until the device is confirmed', async () => {
  const session = { kind: 'session', scopes: ['admin'] } as unknown as Session;
  const deviceOf = (trustedAt: number | null) =>
    ({ id: 'own', current: true, trustedAt }) as Device;
  const { state: engine, set } = fakeEngine({ session, devices: [deviceOf(null)] });
  render(inWorkspace(<PasskeyOffer enabled />, { engine }));
  await act(() => vi.advanceTimersByTimeAsync(1200));
  expect(screen.queryByRole('dialog')).toBeNull();
  await act(async () => set({ devices: [deviceOf(1)] }));
  await act(() => vi.advanceTimersByTimeAsync(1200));
  expect(screen.queryByRole('dialog')).not.toBeNull();
});

it.each([
  ['a device with all rights', { kind: 'session', scopes: ['admin', 'client'] }, true],
  ['a device that only chats', { kind: 'session', scopes: ['client'] }, false],
  ['the computer of the engine', { kind: 'loopback', scopes: ['admin'] }, false],
])('offers a passkey at %s: %o, %s', async (_, session, isOffered) => {
  const { state: engine } = fakeEngine({ session: session as Session });
  render(inWorkspace(<PasskeyOffer enabled />, { engine }));
  await act(() => vi.advanceTimersByTimeAsync(1200));
  expect(screen.queryByRole('dialog') !== null).toBe(isOffered);
});
