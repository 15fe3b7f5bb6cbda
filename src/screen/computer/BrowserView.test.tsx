/*
 * Tests the browser view inside `ComputerTab` against a simulated connection. The setup replaces
 * `fetch`, then `show` renders the tab and sends the events that lead to a first frame. From there
 * the tests push further events through `sendEvent` and check both what is on the screen and what
 * the simulated browser has recorded.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Bot } from '../../engine/records/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { simulateBrowser } from '../browser/testing/simulatedBrowser';
import { ComputerTab } from './ComputerTab';

const bot = { id: 'b', name: 'Mira', threadId: 't', tasks: [], busy: false } as unknown as Bot;

let browser: ReturnType<typeof simulateBrowser>;

beforeEach(() => {
  // A new simulation for each test keeps recorded lines and steps from leaking into the next one.
  // It has to be in place before rendering, because the tab connects as soon as it mounts.
  browser = simulateBrowser();
  vi.stubGlobal('fetch', browser.fetch);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      /**
       * The stub never calls back, so `useStageSize` sends no resize in these tests.
       */
      observe() {}
      disconnect() {}
    },
  );
});
afterEach(() => {
  cleanup();
  // Undoes the 390 of the phone test, which would otherwise open the full-screen view in later
  // tests too.
  window.innerWidth = 1024;
});

/**
 * `act` lets React finish the updates that the event causes before the test goes on.
 */
const sendEvent = (event: string, data: object) =>
  act(async () => browser.line().sendEvent(event, data));

async function show(): Promise<void> {
  sidePanel.setSidePanelComputerView('browser');
  const engine = fakeEngine({ selectedBot: bot, selectedMessages: [], selectedToolSteps: [] });
  render(inWorkspace(<ComputerTab />, { engine: engine.state }));
  // Events travel over the open line, so the test waits for it before sending the first one.
  await waitFor(() => expect(browser.lines).toHaveLength(1));
  await sendEvent('ready', { viewerId: 'v' });
  await sendEvent('url', { url: 'https://tea.example/' });
  await sendEvent('frame', { data: 'AAAA' });
}

it('on a phone: shows that the computer is asleep, and reconnects with "Check again"', async () => {
  window.innerWidth = 390;
  await show();
  // 390 is below the limit of 760, so the full-screen view opens at once. The queries stay within
  // its dialog, because the normal view behind it is rendered as well.
  const view = within(await screen.findByRole('dialog', { name: 'Browser · live' }));
  expect(view.queryByText('Computer is asleep')).toBeNull();
  await sendEvent('error', { asleep: true });
  await view.findByText('Computer is asleep');
  fireEvent.click(view.getByRole('button', { name: 'Check again' }));
  // A second line shows that the button really opened a new connection and did not just change the
  // text.
  await waitFor(() => expect(browser.lines).toHaveLength(2));
  await view.findByText('Connecting…');
});

it('shows a hint for an invalid address, and the engine error for an unknown site', async () => {
  await show();
  const field = screen.getByRole('textbox', { name: 'Page address' });
  const hint = () => screen.queryByText(/^Only http or https addresses/);
  const go = async (typed: string) => {
    fireEvent.change(field, { target: { value: typed } });
    await act(async () => fireEvent.submit(field));
  };
  // No control event has arrived yet, so submitting ends in the hint and no `navigate` step is
  // recorded.
  await go('tea.example');
  expect(hint()).not.toBeNull();
  expect(browser.steps()).not.toContain('navigate');

  await sendEvent('control', { held: true, owned: true, controlling: true });
  await go('two words');
  expect(hint()).not.toBeNull();
  // A 422 with an error text shows that text in place of the hint. The 500 without a body further
  // down brings the hint back.
  browser.respond = () => ({ status: 422, body: { error: 'There is no site of this name.' } });
  await go('nowhere.example');
  await screen.findByText('There is no site of this name.');
  expect(hint()).toBeNull();
  expect(field.getAttribute('aria-invalid')).toBe('true');
  browser.respond = () => ({ status: 500 });
  await go('nowhere.example');
  await waitFor(() => expect(hint()).not.toBeNull());
  fireEvent.blur(field);
  expect(hint()).toBeNull();
});

it('focuses the browser screen after an option of a select list was chosen', async () => {
  await show();
  await sendEvent('control', { held: true, owned: true, controlling: true });
  await sendEvent('selectPopup', { id: 's', options: ['Tea', 'Milk'], selectedIndex: 0 });
  fireEvent.click(screen.getByRole('button', { name: 'Milk' }));
  expect(document.activeElement?.getAttribute('aria-label')).toBe("Bot's browser screen");
  await waitFor(() => expect(screen.queryByText('Choose an option')).toBeNull());
  // "Milk" is the second option, and the index counts from zero.
  expect(browser.sent).toContainEqual(
    expect.objectContaining({ type: 'select_choose', id: 's', index: 1 }),
  );
});
