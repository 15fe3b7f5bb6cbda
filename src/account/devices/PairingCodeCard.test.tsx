/*
 * Renders the pairing card against a fake engine and checks which address the link in the QR code
 * points to. `show` builds the card for one remote access state and returns the mocks together
 * with a `create` helper that presses the button and waits for the answer. The cases cover several
 * addresses, a single one, none at all, and a page that has no remote access state.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { RequestCore } from '../../engine/client/requestCore';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import type { CompanionState } from './companion';
import { PairingCodeCard } from './PairingCodeCard';

afterEach(cleanup);

/**
 * The least that makes the phone reachable: one Wi-Fi address and nothing else.
 */
const atHome: CompanionState = { routes: { wifi: { on: true, origin: 'http://192.168.1.5:1' } } };
/**
 * A loopback address, which another device cannot open. If it turned up in a link, the card would
 * have used the page's own address by mistake.
 */
const here = 'http://127.0.0.1:18899/pair#code=ABCD';

/** `known` is the remote access state, which only a page on the engine's own computer has. */
async function show(known?: CompanionState, url: string | null = here) {
  // The same code comes back whatever is requested, so each expected link ends in `#code=ABCD`.
  const createPairing = vi.fn(async (_: unknown) => ({ id: 'c', code: 'ABCD', expiresAt: 0, url }));
  const onOpenSettings = vi.fn();
  const { state: engine } = fakeEngine({ devices: [], session: null });
  const api = mockEngineCalls({} as RequestCore, { createPairing });
  // The card reloads the devices section on a timer while a code is active, so the fake needs a
  // `loadSection` that does nothing.
  Object.assign(engine, { api, loadSection: async () => {} });
  const remoteAccess = known && { state: known, onOpenSettings };
  render(inWorkspace(<PairingCodeCard remoteAccess={remoteAccess} />, { engine }));
  const create = () =>
    act(async () => fireEvent.click(screen.getByRole('button', { name: 'Create pairing code' })));
  return { createPairing, onOpenSettings, create };
}

const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name }));
/**
 * Undefined when no QR code is rendered, which the later tests rely on.
 */
const link = () => document.querySelector('[data-pair-qr589]')?.getAttribute('data-pair-qr589');

it.each([
  ['Tailscale HTTPS', 'https://mac.tail.ts.net'],
  ['Own HTTPS address', 'https://tolva.example'],
  ['Same Wi-Fi', 'http://192.168.1.5:1'],
])('links to the selected address if several are available: %s', async (name, origin) => {
  const { createPairing, create } = await show({
    ...atHome,
    ownOrigin: 'https://tolva.example',
    tailnetShare: { on: true, https: true, origin: 'https://mac.tail.ts.net' },
  });
  // Tailscale is preselected, so the first row picks the mode that is already active and the other
  // two really switch.
  expect(screen.getByRole('radio', { name: 'Tailscale HTTPS' }).ariaChecked).toBe('true');
  choose(name);
  expect(screen.getByText(`Address for the phone: ${origin}`)).toBeTruthy();
  await create();
  expect(link()).toBe(`${origin}/pair#code=ABCD`);
  // The request is the last argument of the call. 180,000 ms are 3 minutes, and without the admin
  // box the only scope is `client`.
  expect(createPairing.mock.calls[0]?.at(-1)).toMatchObject({ scopes: ['client'], ttlMs: 180_000 });
});

const hasSteps = () => screen.queryByText(/^Point your phone camera/) !== null;
const getMainButton = () => document.querySelector('.button--primary')?.textContent;

it('links to the only available address', async () => {
  // No radio is pressed here: the mode stays on Tailscale, and the link still has to fall back to
  // the Wi-Fi address.
  const { create } = await show(atHome);
  expect([hasSteps(), getMainButton()]).toEqual([true, 'Create pairing code']);
  await create();
  expect(link()).toBe('http://192.168.1.5:1/pair#code=ABCD');
});

it('without an available address, shows no QR code and leads to the settings first', async () => {
  // An empty state means loaded but with nothing switched on, unlike an undefined one, which
  // leaves out `remoteAccess` altogether.
  const { onOpenSettings, create } = await show({});
  expect([hasSteps(), getMainButton()]).toEqual([false, 'Turn on access']);
  await create();
  expect(screen.getByText('ABCD')).toBeTruthy();
  expect(link()).toBeUndefined();
  fireEvent.click(screen.getByRole('button', { name: 'Turn on access' }));
  expect(onOpenSettings).toHaveBeenCalled();
});

it('away from the engine’s computer, says that other devices cannot find this Tolva', async () => {
  const { create } = await show();
  // Without a remote access state there is no settings button to lead to, so creating a code stays
  // the main action.
  expect([hasSteps(), getMainButton()]).toEqual([true, 'Create pairing code']);
  await create();
  expect(screen.getByText(/^Other devices cannot find this Tolva yet/)).toBeTruthy();
  expect(link()).toBeUndefined();
});
