/*
 * Checks when the passkey offer appears and how accepting it leads to a registration. Each test
 * renders the offer in a workspace with a fake engine, moves the fake clock on by 1200 ms so that
 * the delayed card can show, and then looks for the dialog role. Listing and registering passkeys
 * are mocked, so the outcome depends on the session, the devices and the status that the test
 * supplies.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Session } from '../../engine/records/types';
import type { Device } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { listPasskeys } from '../passkeys/listPasskeys';
import { registerPasskey } from '../passkeys/registerPasskey';
import { PasskeyOffer } from './PasskeyOffer';

vi.mock('../passkeys/listPasskeys');
// Keeps the other exports of the module real and replaces only the call that would start a
// registration.
vi.mock('../passkeys/registerPasskey', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  registerPasskey: vi.fn(),
}));
beforeEach(() => {
  // Storage outlives a rendered component, so it is emptied to keep one test from influencing the
  // next.
  localStorage.clear();
  // The last test reads the recorded calls. Without this reset, the call of its first case would
  // still be there in the second.
  vi.mocked(registerPasskey).mockClear();
  // Installed before any render, so that the delay of the offer is scheduled on the fake clock.
  vi.useFakeTimers();
  vi.mocked(listPasskeys).mockResolvedValue({ items: [], supported: true, rpId: '' } as never);
});
afterEach(() => {
  // Unmounts while the fake clock is still in place, and only then brings the real timers back.
  cleanup();
  vi.useRealTimers();
});

it('offers a passkey only after the device is confirmed', async () => {
  const session = { kind: 'session', scopes: ['admin'] } as unknown as Session;
  // Null marks a device that is not confirmed yet; any timestamp, here 1, marks it as confirmed.
  const deviceOf = (trustedAt: number | null) =>
    ({ id: 'own', current: true, trustedAt }) as Device;
  const { state: engine, set } = fakeEngine({ session, devices: [deviceOf(null)] });
  render(inWorkspace(<PasskeyOffer enabled />, { engine }));
  await act(() => vi.advanceTimersByTimeAsync(1200));
  expect(screen.queryByRole('dialog')).toBeNull();
  // Changes the devices under the component that is already mounted, then waits the full delay
  // again, because the first wait passed without an offer.
  await act(async () => set({ devices: [deviceOf(1)] }));
  await act(() => vi.advanceTimersByTimeAsync(1200));
  expect(screen.queryByRole('dialog')).not.toBeNull();
});

it.each([
  ['a device with all rights', { kind: 'session', scopes: ['admin', 'client'] }, true],
  ['a device with only the chat permission', { kind: 'session', scopes: ['client'] }, false],
  ['the computer that runs the engine', { kind: 'loopback', scopes: ['admin'] }, false],
])(
  'decides whether to offer a passkey on %s with the session %o: %s',
  async (_, session, isOffered) => {
    // The rows vary the kind and the scopes: `admin` in a `session` gets the offer, while `client`
    // alone or `admin` on `loopback` does not.
    const { state: engine } = fakeEngine({ session: session as Session });
    render(inWorkspace(<PasskeyOffer enabled />, { engine }));
    await act(() => vi.advanceTimersByTimeAsync(1200));
    expect(screen.queryByRole('dialog') !== null).toBe(isOffered);
  },
);

it.each([
  [true, '123456'],
  [false, undefined],
])(
  'creates the passkey with an authenticator code if the account has an authenticator: %s',
  async (totpEnabled, code) => {
    const recovery2fa = { passkeyEnabled: false, totpAvailable: true, totpEnabled };
    const status = { items: [], supported: true, rpId: '', recovery2fa };
    vi.mocked(listPasskeys).mockResolvedValue(status as never);
    const session = { kind: 'session', scopes: ['admin'] } as unknown as Session;
    const { state: engine } = fakeEngine({ session });
    render(inWorkspace(<PasskeyOffer enabled />, { engine }));
    await act(() => vi.advanceTimersByTimeAsync(1200));
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Enable' })));
    if (code) {
      expect(registerPasskey).not.toHaveBeenCalled();
      const field = screen.getByLabelText('Code from your authenticator app');
      // The spaces around the code check the trimming: ` 123456 ` has to arrive at
      // `registerPasskey` as `123456`.
      fireEvent.change(field, { target: { value: ` ${code} ` } });
      await act(async () => fireEvent.submit(field));
    }
    const [, , options] = vi.mocked(registerPasskey).mock.lastCall ?? [];
    expect(options?.code).toBe(code);
    // Without an authenticator the expected code is undefined, which a missing call would give as
    // well, so this line is what shows that the flow reached its end.
    expect(screen.getByRole('status').textContent).toContain('Done');
  },
);
