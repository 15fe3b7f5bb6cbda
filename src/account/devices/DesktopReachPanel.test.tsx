/*
 * Exercises the panel that opens this computer to phones, with a fake bridge, a fake pairing API
 * and fake timers. The helper show renders it, waits for the first state and returns the mocks
 * with a function that presses buttons by name. The tests follow the life of a pairing code,
 * including a revocation that fails, and then the switches, the polling for connected phones and
 * the question before a phone is disconnected.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentProps, useState } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import type { CompanionBridge, CompanionState } from './companion';
import { DesktopReachPanel } from './DesktopReachPanel';
import { PHONE_PAIRING_QR_RENEW_MS } from './usePhoneCode';

// With fake timers the tests can jump over the renewal and polling intervals instead of waiting
// for them.
beforeEach(() => {
  vi.useFakeTimers();
});
// The panel is unmounted while the fake clock is still in place, so timers it clears belong to the
// clock that created them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * A working setup with one phone. Its routes value "local" is what makes the "Home only" switch
 * start as on.
 */
const ready: CompanionState = {
  routes: { tailscale: { on: true } },
  tailnetShare: { on: true, https: true, origin: 'https://studio.tail1a2b.ts.net' },
  devices: [{ id: 'phone', name: 'Pixel', routes: 'local' }],
};

/**
 * Plays the parent that owns the remote access state, so an answer of the bridge that the panel
 * stores leads to a new render.
 */
function Panel(props: Omit<ComponentProps<typeof DesktopReachPanel>, 'remoteAccess'>) {
  const [state, setState] = useState<CompanionState | null>(null);
  return <DesktopReachPanel remoteAccess={{ state, setState }} {...props} />;
}

async function show(bridge: Partial<CompanionBridge> = {}) {
  let count = 0;
  // Numbered codes let a test tell a renewed code from the first one.
  const create = vi.fn(async () => {
    count += 1;
    const code = `CODE-${count}`;
    return { id: code, code, expiresAt: 0, url: null, inviteUrl: null, tolvaConnectUrl: null };
  });
  const cancel = vi.fn(async (_: string): Promise<unknown> => ({}));
  const notify = vi.fn();
  const state = () => ready;
  // The overrides are spread last, so a test replaces only the bridge calls it is about.
  const companion = { state, pairing: vi.fn(), revoke: vi.fn(state), keepAwake: state, ...bridge };
  const { state: engine } = fakeEngine({ devices: [] });
  const panel = <Panel bridge={companion} notify={notify} pairingApi={{ create, cancel }} />;
  const { unmount } = render(inWorkspace(panel, { engine }));
  // Lets the promises started on mount settle, so the tests begin with the loaded state.
  await act(async () => {});
  const press = (name: string) =>
    act(async () => fireEvent.click(screen.getByRole('button', { name })));
  return { create, cancel, notify, companion, press, unmount };
}
const code = () => document.querySelector('output')?.textContent;
/**
 * The async variant also lets promises settle between timers, which the renewal needs because it
 * waits for the revocation.
 */
const renew = () => act(() => vi.advanceTimersByTimeAsync(PHONE_PAIRING_QR_RENEW_MS));

it('shows one pairing code at a time, renews it, and revokes it when the panel closes', async () => {
  const { cancel, press, unmount } = await show();
  await press('Show QR for phone');
  expect(code()).toBe('CODE-1');
  await renew();
  // The old code was revoked exactly once, and the new one has not been revoked yet.
  expect([code(), cancel.mock.calls]).toEqual(['CODE-2', [['CODE-1']]]);
  unmount();
  expect(cancel).toHaveBeenLastCalledWith('CODE-2');
});

it('creates no new code if the old one could not be revoked', async () => {
  const { create, cancel, notify, press } = await show();
  await press('Show QR for phone');
  // Only the next call fails, so the retry at the end of the test succeeds.
  cancel.mockRejectedValueOnce(new Error('away'));
  await renew();
  expect(code()).toBe('CODE-1');
  expect(screen.getAllByRole('alert')[1]?.textContent).toContain('still valid');
  await renew();
  // A further interval neither creates a code nor tries to revoke again; the panel waits for the
  // user to press the retry button.
  expect([create.mock.calls.length, cancel.mock.calls.length]).toEqual([1, 1]);
  await press('Retry revoke');
  expect(code()).toBeUndefined();
  expect(notify).toHaveBeenCalledWith('Code revoked');
});

it('shows the error of a failed switch instead of a success message', async () => {
  // The call itself succeeds and reports the problem in the error field, so catching exceptions
  // alone would not notice it.
  const setTailscale = () => ({ ...ready, error: 'Serve is not enabled' });
  const { notify } = await show({ setTailscale });
  await act(async () => fireEvent.click(screen.getByRole('switch', { name: 'Tailscale' })));
  expect(screen.getByRole('alert').textContent).toBe('Serve is not enabled');
  expect(notify).not.toHaveBeenCalled();
});

it('shows a phone that connects while the panel is open', async () => {
  const state = vi.fn(() => ready);
  await show({ state });
  expect(screen.queryByText('Online')).toBeNull();
  state.mockReturnValue({ ...ready, connectedDeviceIds: ['phone'] });
  // The phone was offline at the first load, so only another query of the bridge within these five
  // seconds can show it as online.
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(screen.queryByText('Online')).not.toBeNull();
});

it('changes the “Home only” setting of a phone, and asks before disconnecting it', async () => {
  const routes = vi.fn(() => ready);
  const { companion, press } = await show({ routes });
  const homeOnly = screen.getByRole('switch', { name: /Home only/ });
  expect(homeOnly.getAttribute('aria-checked')).toBe('true');
  await act(async () => fireEvent.click(homeOnly));
  // Turning the switch off widens the routes of the phone from "local" to "any".
  expect(routes).toHaveBeenCalledWith('phone', 'any');
  await press('Disconnect');
  expect(companion.revoke).not.toHaveBeenCalled();
  const dialog = screen.getByRole('dialog');
  // The button in the dialog has the same label as the one that opened it, so the search is
  // limited to the dialog.
  const yes = [...dialog.querySelectorAll('button')].find(
    (one) => one.textContent === 'Disconnect',
  );
  await act(async () => fireEvent.click(yes as HTMLElement));
  expect(companion.revoke).toHaveBeenCalledWith('phone');
});
