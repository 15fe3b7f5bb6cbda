import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { RequestCore } from '../../engine/client/core';
import { answerCalls } from '../../engine/client/testing/answerCalls';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import type { CompanionState } from './companion';
import { PairingCodeCard } from './PairingCodeCard';

afterEach(cleanup);

const atHome: CompanionState = { routes: { wifi: { on: true, origin: 'http://192.168.1.5:1' } } };
const here = 'http://127.0.0.1:18899/pair#code=ABCD';

/** With `known` the page stands at the engine's own computer, and opens ways to it. */
async function show(known?: CompanionState, opened: CompanionState = atHome) {
  const createPairing = vi.fn(async () => ({ id: 'c', code: 'ABCD', expiresAt: 0, url: here }));
  const cancelPairing = vi.fn(async (_: string) => {});
  const open = vi.fn(async (_: string) => opened);
  const { state: engine } = fakeEngine({ devices: [], session: null });
  const api = answerCalls({} as RequestCore, { createPairing, cancelPairing });
  Object.assign(engine, { api, loadSection: async () => {} });
  const reach = known && { state: known, check: async () => known, open };
  render(inWorkspace(<PairingCodeCard reach={reach} />, { engine }));
  const create = () =>
    act(async () => fireEvent.click(screen.getByRole('button', { name: 'Create pairing code' })));
  return { createPairing, cancelPairing, open, create };
}

const alert = () => screen.queryByRole('alert')?.textContent;
const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name, hidden: true }));
const choices = () => document.querySelector('details');
const link = () => document.querySelector('[data-pair-qr589]')?.getAttribute('data-pair-qr589');

it.each<CompanionState>([{}, { ownOrigin: 'http://friend.localhost:1' }])(
  'opens the home network for the first phone, and says so before: %j',
  async (known) => {
    const { open, create } = await show(known);
    expect(screen.getByText(/answers in that network/)).toBeTruthy();
    await create();
    expect(open).toHaveBeenCalledWith('wifi');
    expect(link()).toBe('http://192.168.1.5:1/pair#code=ABCD');
    expect(screen.getByText(/open http:\/\/192\.168\.1\.5:1 on the other device/)).toBeTruthy();
  },
);

it.each([
  ['the home network', atHome, 'http://192.168.1.5:1'],
  ['a name of its own', { ownOrigin: 'https://tolva.example' }, 'https://tolva.example'],
])('leaves all ways as they are where %s is open', async (_, state, origin) => {
  const { open, create } = await show(state);
  expect(screen.getByText(new RegExp(origin))).toBeTruthy();
  await create();
  expect(open).not.toHaveBeenCalled();
  expect(link()).toBe(`${origin}/pair#code=ABCD`);
});

it('keeps to the way that somebody has chosen, and says beside the button what it lacks', async () => {
  const problem = 'Nobody is signed in.';
  const { createPairing, open, create } = await show(atHome, { ...atHome, error: problem });
  expect(choices()?.open).toBe(false);
  choose('Tailscale HTTPS');
  await create();
  expect(open).toHaveBeenCalledWith('tailscale');
  expect(alert()).toBe(problem);
  expect(choices()?.open).toBe(true);
  choose('Own HTTPS address');
  expect(alert()).toBeUndefined();
  await create();
  expect(alert()).toContain('no address of its own');
  expect(createPairing).not.toHaveBeenCalled();
});

it('leaves no code open that leads nobody here', async () => {
  const { cancelPairing, create } = await show();
  await create();
  expect(cancelPairing).toHaveBeenCalledWith('c');
  expect(alert()).toContain('Other devices cannot find this Tolva yet');
  expect(screen.queryByText('ABCD')).toBeNull();
});
