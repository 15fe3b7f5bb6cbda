/*
 * Tests the phone inbox as a user sees it, with a fake engine and a store that really changes.
 * Most of the work is in show, which renders the inbox and returns the mocks, and in click, which
 * presses a button and waits for the promises behind it. The assertions then compare what is on
 * the screen, which pane is shown and which calls were made.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { Device, InboxItem } from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import { makeBot, makeThread, settle } from '../../engineState/testEngine';
import type { EngineState } from '../../engineState/types';
import { inWorkspace, makeWorkspace } from '../../screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../stores/testing/fakes';
import type { WorkspaceStore, WorkspaceValues } from '../../stores/types';
import { countOnlineDevices, MobileInbox } from './MobileInbox';

const minutes = (count: number) => count * 60_000;
/**
 * A fixed clock at minute 100, so the ages below give the same result on each run.
 */
const now = minutes(100);
const device = (label: string, age: number, current = false) =>
  ({ id: label, label, current, lastSeenAt: now - minutes(age) }) as Device;

it('counts the devices seen in the last ten minutes as online', () => {
  const devices = [
    device('My iPhone', 60, true),
    device('Mac', 10),
    device('iPad', 3),
    device('PC', 11),
  ];
  // The phone was last seen 60 minutes ago but counts because it is the current device. The Mac at
  // exactly 10 minutes is still in, the PC at 11 is out, so 3 of 4 are online. Without the current
  // device and the iPad, one computer is left.
  expect(countOnlineDevices(devices, now)).toEqual({ online: 3, total: 4, computersOnline: 1 });
});

/**
 * An unread, unfinished item from bot a. The title equals the id, so a test can find the row by
 * the name it passed in.
 */
const item = (id: string, at: number, values: Partial<InboxItem> = {}): InboxItem => ({
  id,
  kind: 'message',
  title: id,
  text: '',
  at,
  read: false,
  done: false,
  origin: { botId: 'a', threadId: 'a-main' },
  ...values,
});

function show(inbox: InboxItem[], tasks = [makeThread('t')]) {
  const values = { inbox, inboxError: null as string | null };
  const store = createStore(values as WorkspaceValues);
  // Changes the store only after an await, as a real request would, so the row is busy before its
  // data changes. A finished item stays in the store with done set, and the component has to
  // filter it out.
  const markInbox = vi.fn(async (id: string, action: string) => {
    await Promise.resolve();
    const change = action === 'done' ? { done: true } : { read: true };
    store.set(({ inbox }) => ({
      inbox: inbox.map((one) => (one.id === id ? { ...one, ...change } : one)),
    }));
  });
  const openSearchResult = vi.fn(async () => true);
  const { state, set } = fakeEngine({
    bots: [makeBot('a', { name: 'Ada', tasks })],
    devices: [],
    liveActivityByThread: {},
  });
  const api = mockEngineCalls(new EngineClient(), { getThreadMetadata: async () => null });
  const workspace = makeWorkspace({
    engine: { ...state, api, openSearchResult, selectThread: vi.fn() } as unknown as EngineState,
    workspaceStore: { ...store, markInbox, loadInbox: async () => {} } as unknown as WorkspaceStore,
  });
  // Starting on the inbox pane lets pane() show whether an action has led to the chat.
  workspace.navigation.showPane('inbox');
  render(inWorkspace(<MobileInbox />, workspace));
  const pane = () => workspace.navigation.get().pane;
  return { set, store, markInbox, openSearchResult, pane };
}

async function click(name: RegExp) {
  fireEvent.click(screen.getByRole('button', { name }));
  await act(settle);
}

afterEach(cleanup);

it('marks an item as read only after its thread has opened', async () => {
  const { markInbox, openSearchResult, pane } = show([item('Question', 1)]);
  // Only the first press fails; the second one gets the default result, true, and must also clear
  // the alert.
  openSearchResult.mockResolvedValueOnce(false);
  await click(/^Question/);
  expect(screen.getByRole('alert').textContent).toBe('This bot or thread is no longer available');
  expect(markInbox).not.toHaveBeenCalled();
  expect(pane()).toBe('inbox');

  await click(/^Question/);
  expect(screen.queryByRole('alert')).toBeNull();
  expect(markInbox).toHaveBeenCalledWith('Question', 'read');
  expect(pane()).toBe('chat');
});

it('does not return to the thread of an item after the user has opened another one', async () => {
  const { set, markInbox, pane } = show([item('Question', 1)]);
  // Marking is held open here, so the selection can change after the thread has opened but before
  // the action ends.
  const marked = pending<void>();
  markInbox.mockReturnValueOnce(marked.promise);
  await click(/^Question/);
  await act(async () => {
    set({ selection: { botId: 'a', threadId: 'other' } });
    marked.resolve();
  });
  expect(pane()).toBe('inbox');
});

it('opens the approval dialog instead of the thread for an approval item', async () => {
  const intentId = `cmi_${'1'.repeat(32)}`;
  const listener = vi.fn();
  window.addEventListener('tolva:c9-approve', (event) => listener((event as CustomEvent).detail));
  // Without an origin, the link in the text is the only thing that makes this row pressable.
  const { openSearchResult, markInbox } = show([
    item('Approve', 1, { origin: undefined, text: `[Confirm](/?c9=${intentId})` }),
  ]);
  // This rejection must not reach the user, because the approval has already opened.
  markInbox.mockRejectedValueOnce(new Error('no connection'));
  await click(/^Approve/);
  expect(listener).toHaveBeenCalledWith({ intentId });
  expect(openSearchResult).not.toHaveBeenCalled();
  expect(screen.queryByRole('alert')).toBeNull();
});

it('lists the newest items first, and moves the focus when an item is done', async () => {
  // The item at time 4 is the newest but done, so it is left out; 3 then comes before 1.
  const { store } = show([item('Old', 1), item('New', 3), item('Over', 4, { done: true })]);
  const titles = () =>
    screen.getAllByRole('listitem').map((row) => row.querySelector('strong')?.textContent);
  expect(titles()).toEqual(['New', 'Old']);
  // fireEvent.click does not move the focus, so the button is focused by hand first.
  screen.getByRole('button', { name: 'Done · New' }).focus();
  await click(/^Done · New/);
  expect(titles()).toEqual(['Old']);
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Done · Old');

  act(() => store.set({ inboxError: 'No connection' }));
  expect(screen.queryByRole('listitem')).toBeNull();
  expect(screen.getByText('No connection')).toBeTruthy();
});

it('shows the empty state only when no thread is running', () => {
  show([], [makeThread('t', { busy: true, title: 'Trip' })]);
  expect(screen.getByRole('button', { name: /Trip/ })).toBeTruthy();
  expect(screen.queryByText('Nothing is waiting right now')).toBeNull();
  // Removes the first render, or the second check would search both.
  cleanup();
  show([]);
  expect(screen.getByText('Nothing is waiting right now')).toBeTruthy();
});
