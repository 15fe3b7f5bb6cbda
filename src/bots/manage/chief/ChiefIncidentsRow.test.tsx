/*
 * Renders the list of failure threads with hand-made threads and inbox items, and checks its
 * order, its unread counts and how they disappear. Seen marks live in localStorage, so it is
 * cleared before each case; otherwise a thread opened in one case would count as seen in the next.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Thread } from '../../../engine/records/types';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { loadAllTexts } from '../../../i18n/loadTexts';
import { makeBot, makeThread } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { ChiefIncidentsRow } from './ChiefIncidentsRow';

beforeEach(async () => {
  localStorage.clear();
  await loadAllTexts();
});
afterEach(cleanup);

const incident = (threadId: string, updatedAt: number, values = {}) =>
  makeThread(threadId, { title: 'Incidents', updatedAt, ...values });
const unread = (threadId: string, count: number, values = {}) =>
  Array.from({ length: count }, (_, at) => ({
    id: `${threadId} ${at}`,
    read: false,
    done: false,
    origin: { botId: 'main', threadId },
    ...values,
  })) as InboxItem[];

function show(tasks: Thread[], inbox: InboxItem[] = [], selectedThreadId?: string) {
  const onOpen = vi.fn();
  const bot = makeBot('main', { tasks });
  // An undefined argument falls back to the id given to show, so select(undefined) clears the
  // selection only if show was called without one.
  const row = (selected = selectedThreadId) =>
    inWorkspace(
      <ChiefIncidentsRow bot={bot} inbox={inbox} selectedThreadId={selected} onOpen={onOpen} />,
    );
  const { container, rerender } = render(row());
  const counts = () =>
    [...container.querySelectorAll<HTMLElement>('[data-chief60-incident]')].map((element) => [
      element.dataset.chief60Incident,
      element.querySelector('[data-chief60-unread]')?.textContent,
    ]);
  return { counts, onOpen, select: (id?: string) => rerender(row(id)) };
}

it('lists the problem threads, the latest first, with their unread counts', () => {
  const tasks = [
    incident('old', 1),
    makeThread('talk', { updatedAt: 9 }),
    incident('gone', 8, { archivedAt: 8 }),
    incident('new', 5),
    incident('many', 3),
  ];
  const inbox = [...unread('many', 12), ...unread('new', 2), ...unread('new', 3, { read: true })];
  // The thread "many" has 12 waiting items, shown as 9+. For "new" only the 2 unread items count,
  // not the 3 read ones. "old" has no items, but its update time 1 is later than its missing mark,
  // which counts as 0, so it shows 1.
  expect(show(tasks, inbox).counts()).toEqual([
    ['new', '2'],
    ['many', '9+'],
    ['old', '1'],
  ]);
});

it('a problem thread has no unread count after it was opened', () => {
  // One minute ahead of the device's clock: a mark taken from Date.now() alone would be older than
  // the update, and the count would stay at 1.
  const later = Date.now() + 60_000;
  const { counts, onOpen, select } = show([incident('a', later), incident('b', 1)]);
  fireEvent.click(screen.getAllByRole('button')[0] as HTMLElement);
  expect(onOpen).toHaveBeenCalledWith(expect.objectContaining({ threadId: 'a' }));
  expect(counts()).toEqual([
    ['a', undefined],
    ['b', '1'],
  ]);
  // Selecting the thread marks it as seen without a click. Clearing the selection then proves that
  // the count is really gone, not just hidden while the thread is current.
  select('b');
  select(undefined);
  expect(counts().flat()).toEqual(['a', undefined, 'b', undefined]);
});
