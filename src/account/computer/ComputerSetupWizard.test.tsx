/*
 * Drives the setup wizard through its buttons, with stubbed engine replies and a fake desktop
 * bridge on window, and checks when Continue unlocks and what is stored at the end. Each test
 * stubs fetch first, then calls open to render, then presses buttons by their English labels. The
 * wizard looks for the desktop app once, on mount, so a test that needs it must set
 * window.tolvaDesktop before open.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { ComputerSetupWizard } from './ComputerSetupWizard';

const KEY = 'tolva-468-computer-setup-v1';
const ready = { body: { features: { browser: true }, browserEngine: { kind: 'engine' } } };
const page = window as unknown as Record<string, unknown>;

// The outcome is kept in localStorage, so a value left by one test could satisfy the completedAt
// or deferredAt check of the next.
beforeEach(() => localStorage.removeItem(KEY));
// A bridge left on window would make a later test render the permissions step in place of the
// browser step.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  delete page.tolvaDesktop;
});

async function open(authPhase = 'connected') {
  const engine = fakeEngine({ authPhase, bots: [] } as never);
  const onClose = vi.fn();
  const state = engine.state as unknown as EngineState;
  const element = <ComputerSetupWizard onClose={onClose} />;
  await act(async () => render(inWorkspace(element, { engine: state })));
  return { engine, onClose };
}
const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const canContinue = () =>
  !(screen.getByRole('button', { name: 'Continue' }) as HTMLButtonElement).disabled;

it('without the desktop app, waits for a browser for bots and remembers the completion', async () => {
  const problem = { kind: 'engine', noChrome: true };
  stubFetch({ body: { features: { browser: true }, browserEngine: problem } });
  const { onClose } = await open();
  expect(screen.getByText('Account connected')).toBeTruthy();
  await press('Continue');
  // With this reply the browser state is not 'ready', so step 2 stays locked until the next stub
  // answers 'Check again'.
  expect(canContinue()).toBe(false);
  expect(screen.queryByText(/permission/i)).toBeNull();
  stubFetch(ready);
  await press('Check again');
  await press('Continue');
  expect(screen.queryByText(/in the background/)).toBeNull();
  await press('Start working');
  expect(JSON.parse(localStorage.getItem(KEY) ?? '{}')).toHaveProperty('completedAt');
  expect(onClose).toHaveBeenCalledOnce();
});

it('waits for the sign-in, and does not block again while the connection reloads', async () => {
  stubFetch(ready);
  const { engine, onClose } = await open('pairing');
  expect(canContinue()).toBe(false);
  await act(async () => engine.set({ authPhase: 'connected' } as never));
  // The phase leaves 'connected' again here, and Continue must stay enabled because the wizard
  // remembers the first connection.
  await act(async () => engine.set({ authPhase: 'loading' } as never));
  expect(canContinue()).toBe(true);
  await press('Set up later');
  expect(JSON.parse(localStorage.getItem(KEY) ?? '{}')).toHaveProperty('deferredAt');
  expect(onClose).toHaveBeenCalledOnce();
});

it('updates when macOS grants a permission to the desktop app', async () => {
  vi.useFakeTimers();
  stubFetch(ready);
  // The bridge returns this same object on every call, so changing a field later stands for the
  // user flipping the switch in macOS.
  const allowed = { accessibility: false, screen: true };
  const openSystemSettings = vi.fn();
  page.tolvaDesktop = { getPermissions: async () => allowed, openSystemSettings };
  await open();
  await press('Continue');
  // The confirmation button is offered only if the app cannot report permissions, and this bridge
  // can.
  expect(screen.queryByRole('button', { name: 'I allowed both permissions' })).toBeNull();
  expect(screen.getAllByText('Not granted')).toHaveLength(1);
  await press('Grant access → Accessibility');
  expect(openSystemSettings).toHaveBeenCalledExactlyOnceWith('accessibility');
  allowed.accessibility = true;
  // No button is pressed here: the status has to be picked up by itself within 1.5 seconds.
  await act(() => vi.advanceTimersByTimeAsync(1500));
  expect(canContinue()).toBe(true);
});

it('shows manual instructions if the app cannot open the system settings', async () => {
  stubFetch(ready);
  page.tolvaDesktop = {};
  await open();
  await press('Continue');
  // A handler that prevents the default tells the wizard that the settings were opened, so no
  // manual steps appear until it is removed.
  const handle = (event: Event) => event.preventDefault();
  window.addEventListener('tolva:open-system-settings', handle);
  await press('Grant access → Screen Recording');
  expect(screen.queryByText('Open the settings manually (macOS)')).toBeNull();
  window.removeEventListener('tolva:open-system-settings', handle);
  await press('Grant access → Screen Recording');
  expect(screen.getByText('Choose Screen & System Audio Recording.')).toBeTruthy();
  await act(async () =>
    emitPageEvent('tolva:permissions-changed', { accessibility: true, screen: 1 }),
  );
  // Accessibility is now granted, but screen: 1 does not count as a grant because it is not true,
  // so one row stays missing.
  expect(screen.getAllByText('Not granted')).toHaveLength(1);
  await press('I allowed both permissions');
  expect(canContinue()).toBe(true);
});
