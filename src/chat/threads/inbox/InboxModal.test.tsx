/*
 * Tests InboxModal through the rendered page: order and filter, the buttons of each entry, and
 * what opening an entry does. The helper show mounts the modal with a fake engine and a fake
 * store. Marks and closing are written to one shared steps array, so the tests can check their
 * order too. Buttons are found by their English labels, although the components pass Russian keys.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import { makeBot } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import type { WorkspaceStore, WorkspaceValues } from '../../../shell/stores/types';
import { InboxModal } from './InboxModal';

// The queries search the whole document, so a modal left over from one test would give the next
// one duplicate matches.
afterEach(cleanup);

/**
 * By default an unread, unfinished message from the bot ada. The title equals the id, so one name
 * finds the row and also appears in steps. The values are spread last and can even remove a
 * default, as origin: undefined does.
 */
const item = (id: string, at: number, values: Partial<InboxItem> = {}): InboxItem => ({
  id,
  kind: 'message',
  title: id,
  text: '',
  at,
  read: false,
  done: false,
  origin: { botId: 'ada', threadId: 't' },
  ...values,
});

/**
 * With isThere set to false, openSearchResult reports that the thread cannot be opened. The
 * returned set changes the store after rendering.
 */
function show(inbox: InboxItem[], isThere = true) {
  const steps: string[] = [];
  const note = async (name: string) => void steps.push(name);
  // The count is fixed at 1 whatever entries are passed, so the button that marks everything as
  // read starts enabled.
  const store = createStore({ inbox, inboxCount: 1, inboxError: null } as WorkspaceValues);
  const workspaceStore = {
    get: store.get,
    subscribe: store.subscribe,
    loadInbox: async () => {},
    markInbox: (id: string, action: string) => note(`${id} ${action}`),
    markAllInboxRead: () => note('all read'),
  } as unknown as WorkspaceStore;
  const engine = {
    ...fakeEngine({ bots: [makeBot('ada', { name: 'Ada' })] }).state,
    openSearchResult: vi.fn(async () => isThere),
  } as unknown as EngineState;
  const element = <InboxModal onClose={() => steps.push('closed')} />;
  render(inWorkspace(element, { engine, workspaceStore }));
  return { steps, set: store.set };
}

const row = (title: string) => screen.getByText(title).closest('li') as HTMLElement;
/**
 * Lists the labels in page order, so comparing them also checks the order of the buttons.
 */
const buttons = (title: string) =>
  [...row(title).querySelectorAll('button')].map(({ textContent }) => textContent);
/**
 * The search is limited to one row because the same button names occur in several rows.
 */
const press = (title: string, name: string) => fireEvent.click(within(row(title)).getByText(name));

it('lists open entries with the newest first, and completed ones on demand', () => {
  const { set } = show([
    item('Old', 1, { read: true }),
    item('Finished', 2, { done: true, read: true }),
    item('Question', 3, { origin: undefined }),
    item('Elsewhere', 0, { origin: { botId: 'gone', threadId: 't' } }),
  ]);
  const titles = () => screen.getAllByRole('heading', { level: 3, hidden: true }).length;
  expect(document.querySelector('.inbox-row')?.textContent).toContain('Question');
  // Old, Question and Elsewhere are counted. Finished is done and appears only after the filter is
  // switched.
  expect(titles()).toBe(3);
  // Without an origin or a room there is nothing to open, so the first button is missing.
  expect(buttons('Question')).toEqual(['Read', 'Done']);
  expect(row('Old').textContent).toContain(' · Ada');
  // No bot with the id gone exists in the engine, so the general name is shown.
  expect(row('Elsewhere').textContent).toContain(' · Bot');
  fireEvent.click(screen.getByText('All, including completed'));
  expect(titles()).toBe(4);

  // Unread entries are still in the list at this point, which shows that the button follows the
  // stored count.
  set({ inboxCount: 0 });
  const readAll = screen.getByText('Read all').closest('button');
  return vi.waitFor(() => expect(readAll?.disabled).toBe(true));
});

it('marks an unread entry as read when it opens its thread', async () => {
  const { steps } = show([item('Question', 2), item('Seen', 1, { read: true })]);
  press('Question', 'Open');
  // Checked right after the click, while the first entry is still being opened and all rows are
  // locked.
  expect(row('Seen').querySelector('button')?.disabled).toBe(true);
  await vi.waitFor(() => expect(steps).toEqual(['Question read', 'closed']));
  await vi.waitFor(() => expect(row('Seen').querySelector('button')?.disabled).toBe(false));
  press('Seen', 'Open');
  // An entry that was already read adds only the closing step.
  await vi.waitFor(() => expect(steps).toEqual(['Question read', 'closed', 'closed']));
});

it('opens the access requests from an entry that waits for access', async () => {
  const listener = vi.fn();
  window.addEventListener('tolva:r19', (event) => listener((event as CustomEvent).detail));
  const { steps } = show([
    item('Wish', 2, { waitsFor: 'access' }),
    item('Send it?', 1, { waitsFor: 'approval' }),
  ]);
  // The bot does not continue without an answer.
  expect(buttons('Send it?')).toEqual(['Open', 'Read']);
  expect(buttons('Wish')).toEqual(['Open', 'Read', 'Done']);
  press('Wish', 'Open');
  await vi.waitFor(() => expect(steps).toEqual(['Wish read', 'closed']));
  expect(listener.mock.calls).toEqual([[{ view: 'access', tab: 'requests' }]]);
});

it('stays open and shows an error when the thread no longer exists', async () => {
  const { steps } = show([item('Question', 2)], false);
  press('Question', 'Open');
  await screen.findByText('This bot or thread is no longer available');
  // Nothing was marked as read and the modal was not closed, so the entry is still there to act
  // on.
  expect(steps).toEqual([]);
});
