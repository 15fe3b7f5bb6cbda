/*
 * Drives the bot list through the page as a user would: a window event opens it, then rows are
 * clicked, held or searched. The show helper renders the component with a test engine and returns
 * that engine with its mocked calls, so a test can set the answers and check the selection. The
 * open helper must come after show, because the component listens for the event only once it is
 * mounted. Storage, the media query and the timers outlive a test, so the hooks reset them.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import type { Bot } from '../../../engine/records/types';
import { connectedEngine, makeBot, makeThread, settle } from '../../engineState/testEngine';
import type { NavigationCallbacks } from '../../screens/navigationCallbacks';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import { BotsHomeSheet } from './BotsHomeSheet';

/**
 * The times rise along the list, from 1 for "main" to 4 for "c", so sorting by last activity must
 * reverse it.
 */
const bots = ['main', 'a', 'b', 'c'].map((id, at) =>
  makeBot(id, { isDefault: at === 0, tasks: [makeThread(`${id}-2`, { updatedAt: at + 1 })] }),
);

/**
 * The component listens for two events; this is the one most tests use.
 */
const open = (name = 'tolva:open-mobile-drawer566') =>
  act(() => window.dispatchEvent(new Event(name)));

async function show(callbacks: Partial<NavigationCallbacks> = {}, list: Bot[] = bots) {
  const test = await connectedEngine(({ calls }) => calls.getBots.mockResolvedValue(list));
  render(inWorkspace(<BotsHomeSheet />, { engine: test.engine, callbacks }));
  return test;
}

/**
 * Returns the values in document order, so a comparison also checks the order of the rows.
 */
const marked = (mark: string) =>
  [...document.querySelectorAll(`[${mark}]`)].map((element) => element.getAttribute(mark));
/**
 * Throws with the selector in the message, so a missing element fails here and not later on null.
 */
const find = (selector: string) => {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`No ${selector}`);
  return element;
};
const mainButton = (id: string) => find(`[data-r18-bot-row="${id}"] .r18-botrow__main`);
const isOpen = () => screen.queryByRole('dialog', { name: 'Bots' }) !== null;

/**
 * jsdom has no matchMedia. The stub matches this exact query only, so any other width query gets
 * false even on the phone.
 */
const usePhone = (isPhone: boolean) =>
  vi.stubGlobal('matchMedia', (query: string) => ({
    matches: isPhone && query === '(max-width: 600px)',
    // The answer never changes while a test runs, so usePhone(true) has to come before show.
    addEventListener() {},
    removeEventListener() {},
  }));

beforeEach(() => {
  localStorage.clear();
  usePhone(false);
  // jsdom does not implement scrollIntoView, and a call to it would throw.
  HTMLElement.prototype.scrollIntoView = vi.fn();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('lists the bots by their last activity, and opens the selected one', async () => {
  const { engine } = await show();
  expect(isOpen()).toBe(false);
  open();
  expect(marked('data-r18-bot-row')).toEqual(['c', 'b', 'a', 'main']);
  // With nothing stored, the default bot is pinned first, then the two most recently active ones.
  expect(marked('data-r18-pin')).toEqual(['main', 'c', 'b']);
  fireEvent.click(mainButton('b'));
  expect(engine.get().selection?.botId).toBe('b');
  expect(isOpen()).toBe(false);
});

it('shows only results while searching, and resets the search when opened again', async () => {
  usePhone(true);
  const onOpenSearch = vi.fn();
  await show({ onOpenSearch });
  open('tolva:open-bots-home-r18');
  const dock = within(find('[data-mv4-dock]')).getByRole('textbox');
  dock.focus();
  // Enter in an empty field must not start a message search.
  fireEvent.keyDown(dock, { key: 'Enter' });
  expect(onOpenSearch).not.toHaveBeenCalled();

  // A lone space does not count as a search, so the pins stay.
  fireEvent.change(dock, { target: { value: ' ' } });
  expect(marked('data-r18-pin')).toHaveLength(3);
  fireEvent.change(dock, { target: { value: '' } });
  // The first letter replaces the home view with results. The focus must move to the search field
  // there with the caret behind the letter, or the next key press would be lost.
  fireEvent.change(dock, { target: { value: 'B' } });
  expect(marked('data-r18-bot-row')).toEqual(['b']);
  expect(marked('data-r18-pin')).toEqual([]);
  const field = within(find('[data-r18-home-search]')).getByRole<HTMLInputElement>('textbox');
  expect(document.activeElement).toBe(field);
  expect([field.value, field.selectionStart]).toEqual(['B', 1]);
  fireEvent.change(field, { target: { value: 'nobody' } });
  expect(marked('data-r18-bot-row')).toEqual([]);
  const status = screen.getByRole('status');
  expect(status.textContent).toBe('Nothing found');
  expect(status.previousSibling?.textContent).toBe('Search messages for “nobody”');
  fireEvent.keyDown(field, { key: 'Enter' });
  expect(onOpenSearch).toHaveBeenCalledOnce();
  expect(isOpen()).toBe(false);

  // Each opening gives HomeSheet a new key, so it mounts again without the old search text.
  open();
  expect(marked('data-r18-bot-row')).toHaveLength(4);
});

it('shows the actions of a bot only after a long press without movement', async () => {
  const { engine } = await show();
  // Switched on only after show, whose promises are awaited with real timers.
  vi.useFakeTimers();
  open();
  // Holds a finger on the row for the given time after moving it sideways. The result is false
  // when the touchend was cancelled, which is how a long press keeps the click from opening the
  // bot.
  const press = (moveTo: number, ms: number) => {
    const target = mainButton('b');
    fireEvent.touchStart(target, { touches: [{ clientX: 0, clientY: 0 }] });
    fireEvent.touchMove(target, { touches: [{ clientX: moveTo, clientY: 0 }] });
    act(() => vi.advanceTimersByTime(ms));
    // A browser would also fire a click, unless the event was cancelled.
    return fireEvent.touchEnd(target);
  };
  // Moving 11 pixels is too far, and 400 ms is too short; both leave the normal click alone.
  expect(press(11, 600)).toBe(true);
  expect(press(0, 400)).toBe(true);
  // Lifting the finger must also stop the timer, or the sheet would open after the short press.
  act(() => vi.advanceTimersByTime(600));
  expect(marked('data-r18-actions')).toEqual([]);
  // The limits themselves still count: 10 pixels and 500 ms open the actions.
  expect(press(10, 500)).toBe(false);
  expect(marked('data-r18-actions')).toEqual(['b']);
  expect(engine.get().selection?.botId).toBe('main');

  // Escape closes only the front layer: first the actions, then the list.
  fireEvent.keyDown(window, { key: 'Escape' });
  expect([marked('data-r18-actions').length, isOpen()]).toEqual([0, true]);
  fireEvent.keyDown(window, { key: 'Escape' });
  expect(isOpen()).toBe(false);
});

it('stores the default pins with the first change, and keeps at most three', async () => {
  await show();
  open();
  fireEvent.contextMenu(mainButton('a'));
  fireEvent.click(find('[data-r18-action="pin"]'));
  // The three places were taken by main, c and b, so pinning "a" pushes out the first.
  expect(marked('data-r18-pin')).toEqual(['c', 'b', 'a']);
  expect(localStorage.getItem('tolva-r18-pinned-bots')).toBe('["c","b","a"]');
  // All three are pinned now, so the same button unpins them.
  for (const id of ['a', 'b', 'c']) {
    fireEvent.contextMenu(mainButton(id));
    fireEvent.click(find('[data-r18-action="pin"]'));
  }
  expect(marked('data-r18-pinned')).toEqual([]);
});

it('creates one thread at a time and opens it, and shows an error on failure', async () => {
  const { calls, engine } = await show();
  open();
  fireEvent.contextMenu(mainButton('a'));
  // Clicks twice before the first request can finish; the second click must not create another
  // thread.
  const create = () =>
    act(async () => {
      fireEvent.click(find('[data-r18-action="new-thread"]'));
      fireEvent.click(find('[data-r18-action="new-thread"]'));
      await settle();
    });
  calls.createThread.mockRejectedValueOnce(new EngineError('no', 429));
  await create();
  expect(calls.createThread.mock.calls).toEqual([['a', 'New thread']]);
  expect(screen.getByRole('alert').textContent).toContain('Too many requests');

  calls.createThread.mockResolvedValueOnce('new');
  // The new thread has to be in the next bot list too, or the engine could not find its record for
  // selectedTask.
  const longer = bots.map((bot) =>
    bot.id === 'a' ? { ...bot, tasks: [...bot.tasks, makeThread('new')] } : bot,
  );
  calls.getBots.mockResolvedValue(longer);
  await create();
  expect(engine.get().selection).toEqual({ botId: 'a', threadId: 'new' });
  expect(engine.get().selectedTask?.threadId).toBe('new');
  expect(isOpen()).toBe(false);
});

it('on a phone: saves the main model of a bot first, then the backup models', async () => {
  usePhone(true);
  const test = await show();
  const saved: unknown[] = [];
  // The first attempt to save the main model is refused, the second succeeds.
  const answers = [false, true];
  test.engine.saveModel = async (...args) => {
    saved.push(args);
    return answers.shift() === true;
  };
  mockEngineCalls(test.engine.api, { setFallback: async (...args: unknown[]) => saved.push(args) });
  const instance = {
    instanceId: 'p',
    displayName: 'Practice',
    driverKind: '',
    access: 'custom',
    available: true,
    models: {
      default: 'one',
      options: [
        { id: 'one', label: 'One' },
        { id: 'two', label: 'Two' },
      ],
    },
  };
  // The engine was connected before this answer was set, so it must refresh to see the account.
  test.calls.getInstances.mockResolvedValue([instance] as never);
  await act(() => test.engine.refreshAll());

  open();
  fireEvent.click(find('[data-r18-bot-more="a"]'));
  const save = () =>
    act(async () => {
      fireEvent.click(find('[data-mv4-save]'));
      await settle();
    });
  expect((find('[data-mv4-save]') as HTMLButtonElement).disabled).toBe(true);
  fireEvent.change(screen.getByLabelText('Main model'), { target: { value: 'p::one' } });
  fireEvent.change(screen.getByLabelText('Backup 2'), { target: { value: 'p::two' } });
  // The model was chosen as the second backup but moves up, since the first place was empty.
  expect((screen.getByLabelText('Backup 1') as HTMLSelectElement).value).toBe('p::two');
  await save();
  expect(screen.getByRole('alert').textContent).toContain('State changed');
  await save();
  const main = ['a', 'a-main', { instanceId: 'p', model: 'one' }];
  // The main model is sent twice and the backups once: after the refusal, the backups were not
  // sent.
  expect(saved).toEqual([main, main, ['a', [{ instanceId: 'p', model: 'two' }]]]);
  expect(screen.getByText('Saved')).toBeTruthy();
  // A change after saving must remove the notice, which would no longer be true.
  fireEvent.change(screen.getByLabelText('Backup 1'), { target: { value: '' } });
  expect(screen.queryByText('Saved')).toBeNull();
});
