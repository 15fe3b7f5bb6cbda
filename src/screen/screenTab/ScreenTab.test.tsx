/*
 * Tests the screen tab against a simulated browser stream, a fake engine and a stubbed `fetch`.
 * Requests with `/browser/` in their path go to the simulation, and the others to `computer`,
 * which a test sets before the action that needs it. The screenshot tests start with `show`, which
 * makes the browser refuse connections, while the live tests render the tab themselves and drive
 * it with stream events. The stores at module level outlive a test, so they are reset after each
 * one.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Message } from '../../engine/records/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { fakeClient, fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { simulateBrowser } from '../browser/testing/simulatedBrowser';
import { controlledScreens } from './controlledScreens';
import { ScreenTab } from './ScreenTab';

const picture = (id: string) => ({ id, kind: 'screen' }) as Message;

let browser: ReturnType<typeof simulateBrowser>;
let engine: ReturnType<typeof fakeEngine>;
/**
 * Returns the engine's responses to requests about the bot's computer. Each test can replace it.
 */
let computer: (path: string, body: string) => Promise<Response>;

/**
 * Selects a bot together with its thread. Both bots get the same two screen messages, of which
 * `new` is the last. `act` is needed because a rendered tab reacts to the change.
 */
const open = (botId: string) =>
  act(() =>
    engine.set({
      selection: { botId, threadId: `thread-${botId}` },
      selectedMessages: [picture('old'), picture('new')],
      selectedToolSteps: [],
    }),
  );

beforeEach(() => {
  browser = simulateBrowser();
  vi.stubGlobal('fetch', (path: string, init: RequestInit) =>
    path.includes('/browser/') ? browser.fetch(path, init) : computer(path, String(init.body)),
  );
  // This observer ignores its callback, so no size change is ever reported to the components.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  engine = fakeEngine();
  // Added to the existing state object, because the tests pass that same object to `inWorkspace`.
  Object.assign(engine.state, { api: fakeClient().api });
});
afterEach(() => {
  // Unmounting comes first, so that the resets below do not update a tab that is still rendered.
  cleanup();
  controlledScreens.set({ a: false, b: false });
  sidePanel.state.set({ screenMessageId: null });
});

function show() {
  // The refusals are queued before rendering, because the tab opens a stream as soon as it mounts,
  // and again when the selected bot changes.
  browser.refusals.push(...Array.from({ length: 9 }, () => ({ status: 404 })));
  open('a');
  render(inWorkspace(<ScreenTab />, { engine: engine.state }));
}
const shot = () => screen.getByAltText('Bot screenshot').getAttribute('src');
const button = (name: string | RegExp) => screen.findByRole('button', { name });

it('shows the requested or else the newest screenshot, and reloads it on refresh', async () => {
  show();
  expect(shot()).toBe('/api/threads/thread-a/messages/new/image');
  act(() => sidePanel.state.set({ screenMessageId: 'old' }));
  expect(shot()).toBe('/api/threads/thread-a/messages/old/image');

  computer = async () => new Response('', { status: 500 });
  fireEvent.click(await button('Refresh snapshot'));
  await screen.findByText("Screenshot isn't available right now.");
  computer = async () => new Response('');
  // The version grows only after a successful request, so the failed refresh above must not count:
  // the first success gives `?v=1`, not `?v=2`. The new URL also replaces the error text with a
  // picture.
  for (const version of [1, 2]) {
    fireEvent.click(await button('Refresh snapshot'));
    await waitFor(() => expect(shot()).toMatch(new RegExp(`\\?v=${version}$`)));
  }
  expect(screen.queryByRole('alert')).toBeNull();
});

it('remembers for each bot whether the user controls its screen, also on a late response', async () => {
  show();
  // Held back so that the answer for bot `a` arrives only after the switch to bot `b`.
  const answer = pending<Response>();
  const sent: string[] = [];
  computer = (path, body) => {
    sent.push(`${path} ${body}`);
    return answer.promise;
  };
  fireEvent.click(await button('Take control'));
  open('b');
  // The empty body has to count as control taken, because the button to give it back is expected
  // for bot `a` below.
  await act(async () => answer.resolve(new Response('')));
  expect(sent).toEqual(['/api/bots/a/computer/control {"action":"take"}']);
  // Bot `b` must not inherit the control that was taken for bot `a`.
  await button('Take control');

  // Returning mounts a new view, so its control state can only come from `controlledScreens`.
  open('a');
  computer = async () => new Response('{"held":false}');
  fireEvent.click(await button(/give back to bot/));
  await button('Take control');
});

it('switches to the live browser when the first frame arrives', async () => {
  open('a');
  render(inWorkspace(<ScreenTab />, { engine: engine.state }));
  // Events can be sent only after the tab has opened its line to the simulated browser.
  await waitFor(() => expect(browser.lines).toHaveLength(1));
  browser.line().sendEvent('ready', { viewerId: 'v' });
  browser.line().sendEvent('frame', { data: 'AAAA' });
  await screen.findByAltText("Bot's browser screen");

  fireEvent.click(await button('Take control'));
  await waitFor(() => expect(browser.steps()).toContain('take'));
  // Reports that this viewer now has control. The typing form used below is rendered only while
  // the user can steer.
  browser.line().sendEvent('control', { held: true, owned: true, controlling: true });
  // A page may open a window, which has to be left again.
  const tabs = ['Shop', 'Pop-up'].map((title, index) => ({ tabId: `t${index + 1}`, title }));
  browser.line().sendEvent('tabs', { tabs });
  fireEvent.click(await screen.findByRole('tab', { name: 'Shop' }));
  await waitFor(() =>
    expect(browser.sent.at(-1)).toMatchObject({ type: 'tab-select', tabId: 't1' }),
  );
  fireEvent.change(await screen.findByLabelText('Type into the browser…'), {
    target: { value: 'x'.repeat(5000) },
  });
  fireEvent.click(await button('Type'));
  await waitFor(() => expect(browser.steps()).toContain('input_batch'));
  const batch = browser.sent.find(({ type }) => type === 'input_batch');
  const events = batch?.events as { text: string }[];
  // The 5000 characters are split at 4096 into two events of one batch: 4096 + 904.
  expect(events.map(({ text }) => text.length)).toEqual([4096, 904]);
});

it('takes control before the first frame, and follows the control state of the engine', async () => {
  // No frame arrives in this test. Until the viewer is ready, the button can only follow this
  // stored value.
  controlledScreens.set({ a: true });
  open('a');
  render(inWorkspace(<ScreenTab />, { engine: engine.state }));
  await button(/give back to bot/);
  await waitFor(() => expect(browser.lines).toHaveLength(1));
  browser.line().sendEvent('ready', { viewerId: 'v' });
  // Once a viewer exists, the stream's report outranks the stored value, and the tab corrects the
  // store to `false`.
  browser.line().sendEvent('control', { held: false });
  fireEvent.click(await button('Take control'));
  await waitFor(() => expect(browser.steps()).toContain('take'));
  // Control taken through the stream is not written to the store, so the corrected value stays.
  expect(controlledScreens.get()).toMatchObject({ a: false });
  browser.line().sendEvent('error', { asleep: true });
  await screen.findByText('Computer is asleep');
});
