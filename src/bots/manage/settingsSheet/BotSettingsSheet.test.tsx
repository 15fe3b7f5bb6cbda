/*
 * Tests the settings sheet as a whole, rendered in a workspace with a fake engine. One test
 * follows the access panel and the sharing event; the other runs the notification switch against a
 * browser that grants, denies or lacks notifications.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { makeBot } from '../../../shell/engineState/testEngine';
import { screens } from '../../../shell/screens/screenRegistry';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { restoreScreens } from '../../../shell/screens/testing/restoreScreens';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { isBotNotifyOn } from '../notify/botNotify';
import { BotSettingsSheet } from './BotSettingsSheet';

/**
 * Stands in for the real panel, so that the test only has to look for its text.
 */
const BotAccessPanel = () => <p>Rights</p>;

// Notification choices outlive a render, so each test starts with empty storage.
beforeEach(() => localStorage.clear());
// Undoes the changes to the screen registry and to the globals, which later tests would otherwise
// inherit.
afterEach(() => {
  cleanup();
  restoreScreens();
  vi.unstubAllGlobals();
});

async function open() {
  const bot = makeBot('a', { approvalMode: 'ask' });
  const engine = fakeEngine({
    bots: [bot],
    selectedBot: bot,
    instances: [],
    routines: [],
    authPhase: 'connected',
  });
  const onClose = vi.fn();
  // The sheet calls loadSection as soon as it sees the 'connected' phase, so the engine needs one.
  const state = Object.assign(engine.state, { loadSection: vi.fn() });
  render(inWorkspace(<BotSettingsSheet onClose={onClose} />, { engine: state }));
  // Lets effects and promises that are already pending settle before the test goes on.
  await act(async () => {});
  return { ...engine, onClose };
}

it('shows the access rights in place, and closes when the sharing window opens', async () => {
  Object.assign(screens, { BotAccessPanel: async () => ({ BotAccessPanel }) });
  const listener = vi.fn();
  window.addEventListener('tolva:r19', ({ detail }: CustomEventInit) => listener(detail), {
    once: true,
  });
  const { onClose } = await open();
  fireEvent.click(screen.getByRole('button', { name: /Before a acts/ }));
  expect(await screen.findByText('Rights')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: /^Share bot/ }));
  expect(onClose).toHaveBeenCalled();
  expect(listener).toHaveBeenCalledWith({ view: 'share', botId: 'a' });
});

it.each([
  ['granted', undefined],
  ['denied', /^Notifications are blocked/],
  [null, /^This browser does not support/],
])(
  'asks the browser for permission when notifications are switched on: %s',
  async (answer, notice) => {
    // Acts like the browser, which updates the permission while the prompt is answered. Notice is
    // declared below, but this body runs only after the click.
    const requestPermission = vi.fn(async () => {
      Notice.permission = String(answer);
    });
    const Notice = { permission: 'default', requestPermission };
    // For null nothing is stubbed, so the code under test finds no Notification in window.
    if (answer) vi.stubGlobal('Notification', Notice);
    const { setNotice } = await open();
    const toggle = screen.getByRole('switch', { name: 'Notifications' });
    await act(async () => {
      fireEvent.click(toggle);
    });
    expect(toggle.getAttribute('aria-checked')).toBe('true');
    expect(isBotNotifyOn('a')).toBe(true);
    expect(requestPermission).toHaveBeenCalledTimes(answer ? 1 : 0);
    if (notice) expect(setNotice).toHaveBeenCalledWith(expect.stringMatching(notice));
    else expect(setNotice).not.toHaveBeenCalled();

    // Forgets the notice from switching on, so that the last check covers switching off alone.
    setNotice.mockClear();
    await act(async () => {
      fireEvent.click(toggle);
    });
    expect(isBotNotifyOn('a')).toBe(false);
    expect(setNotice).not.toHaveBeenCalled();
  },
);
