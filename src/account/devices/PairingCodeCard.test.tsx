import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { RequestCore } from '../../engine/client/core';
import { answerCalls } from '../../engine/client/testing/answerCalls';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import type { CompanionState } from './companion';
import { PairingCodeCard } from './PairingCodeCard';

afterEach(cleanup);

const shut: CompanionState = { ownOrigin: 'http://friend.localhost:18899' };
const atHome: CompanionState = { routes: { wifi: { on: true, origin: 'http://192.168.1.5:1' } } };
const here = 'http://friend.localhost:18899/pair#code=ABCD';

/** With `known` the page stands at the engine's own computer; a look there finds what is so `now`. */
async function show(known?: CompanionState, now = known) {
  const createPairing = vi.fn(async () => ({ id: 'c', code: 'ABCD', expiresAt: 0, url: here }));
  const cancelPairing = vi.fn(async (_: string) => {});
  const { state: engine } = fakeEngine({ devices: [], session: null });
  const api = answerCalls({} as RequestCore, { createPairing, cancelPairing });
  Object.assign(engine, { api, loadSection: async () => {} });
  const draw = (state?: CompanionState) => {
    const check = async () => now ?? {};
    const reach = state && { state, check };
    return inWorkspace(<PairingCodeCard reach={reach} />, { engine });
  };
  const { rerender } = render(draw(known));
  return {
    createPairing,
    cancelPairing,
    tell: (state: CompanionState) => {
      now = state;
      rerender(draw(state));
    },
    create: () =>
      act(async () => fireEvent.click(screen.getByRole('button', { name: 'Create pairing code' }))),
  };
}

const alert = () => screen.queryByRole('alert')?.textContent;
const chosen = () => screen.getByRole<HTMLInputElement>('radio', { checked: true });
const link = () => document.querySelector('[data-pair-qr589]')?.getAttribute('data-pair-qr589');

it('says what to switch on before it gives a code, and takes the way that is open then', async () => {
  const { createPairing, tell, create } = await show(shut);
  await create();
  expect(alert()).toContain('Turn on Tailscale or Wi');
  expect(createPairing).not.toHaveBeenCalled();
  expect(chosen()).toBe(screen.getByRole('radio', { name: 'Tailscale HTTPS' }));
  tell(atHome);
  expect(alert()).toBeUndefined();
  expect(chosen()).toBe(screen.getByRole('radio', { name: 'Same Wi-Fi' }));
  await create();
  expect(link()).toBe('http://192.168.1.5:1/pair#code=ABCD');
  expect(screen.getByText(/open http:\/\/192\.168\.1\.5:1 on the other device/)).toBeTruthy();
});

it('gives the code at the first press also when the way has changed since the last look', async () => {
  const { create } = await show(shut, atHome);
  await create();
  expect(link()).toBe('http://192.168.1.5:1/pair#code=ABCD');
});

it('keeps to the way that somebody has chosen', async () => {
  const { createPairing, create } = await show(atHome);
  fireEvent.click(screen.getByRole('radio', { name: 'Own HTTPS address' }));
  await create();
  expect(alert()).toContain('no address of its own');
  expect(chosen()).toBe(screen.getByRole('radio', { name: 'Own HTTPS address' }));
  expect(createPairing).not.toHaveBeenCalled();
});

it('leaves no code open that leads nobody here', async () => {
  const { cancelPairing, create } = await show();
  await create();
  expect(cancelPairing).toHaveBeenCalledWith('c');
  expect(alert()).toContain('Other devices cannot find this Tolva yet');
  expect(screen.queryByText('ABCD')).toBeNull();
});
