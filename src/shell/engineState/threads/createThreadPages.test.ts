/*
 * Drives the paged thread list with fake timers and a mocked page request. Showing a bot schedules
 * the first load, so each test advances the clock before it lets the promises settle. The cases
 * cover delayed searches, late responses, failed pages and live updates, and the last one checks
 * the merge order on its own.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { ThreadPage } from '../../../engine/endpoints/threads';
import { pending } from '../../stores/testing/fakes';
import { makeThread, settle } from '../testEngine';
import { createThreadPages, mergeThreads } from './createThreadPages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The cursor also decides whether there is more: a page without one is the last page.
 */
const page = (ids: string[], nextBefore: string | null = null): ThreadPage => ({
  threads: ids.map((id) => makeThread(id)),
  nextBefore,
  hasMore: nextBefore !== null,
  total: 99,
});

const clientWith = (getThreadPage: ReturnType<typeof vi.fn>) =>
  mockEngineCalls(new EngineClient(), { getThreadPage });

const idsOf = (pages: ReturnType<typeof createThreadPages>) =>
  pages.get().threads.map(({ threadId }) => threadId);

it('searches once after typing, and ignores the result of an older search', async () => {
  // Two open promises let the test answer the searches in reverse order.
  const [all, found] = [pending<ThreadPage>(), pending<ThreadPage>()];
  const load = vi.fn().mockReturnValueOnce(all.promise).mockReturnValueOnce(found.promise);
  const pages = createThreadPages(clientWith(load));
  let stop = pages.show('ada', '');
  // An empty query has no typing delay, so its request starts at once.
  vi.advanceTimersByTime(0);
  for (const query of ['n', 'no', ' note ']) {
    stop();
    stop = pages.show('ada', query);
    // Each query waits 180 ms and is cancelled by the next one after 179, so none of the first two
    // is ever sent.
    vi.advanceTimersByTime(179);
  }
  expect(load).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1);
  // The query is trimmed before it is sent.
  expect(load).toHaveBeenLastCalledWith('ada', 'open', null, 'note', 40);

  found.resolve(page(['note']));
  await settle();
  // The first request belongs to an outdated number by now, so its threads must not replace the
  // found note.
  all.resolve(page(['old']));
  await settle();
  expect(idsOf(pages)).toEqual(['note']);
  expect(pages.get().isLoading).toBe(false);
});

it('appends the next page, and keeps the loaded threads when that fails', async () => {
  const load = vi
    .fn()
    .mockResolvedValueOnce(page(['a'], 'a'))
    .mockRejectedValueOnce(new Error('lost'))
    .mockResolvedValueOnce(page(['b']));
  const pages = createThreadPages(clientWith(load));
  pages.show('ada', '');
  vi.advanceTimersByTime(0);
  await settle();

  pages.loadMore();
  // The first call sets the loading flag synchronously, so this second one returns without a
  // request. That leaves two calls in total.
  pages.loadMore();
  await settle();
  expect(load).toHaveBeenCalledTimes(2);
  expect([idsOf(pages), pages.get().error]).toEqual([['a'], expect.any(String)]);

  // The failure kept the cursor a, so the same page is requested again, and the old error is
  // cleared.
  pages.loadMore();
  await settle();
  expect(load).toHaveBeenLastCalledWith('ada', 'open', 'a', '', 40);
  expect([idsOf(pages), pages.get().error]).toEqual([['a', 'b'], null]);
  // The last page had no cursor, so nothing more is requested.
  pages.loadMore();
  expect(load).toHaveBeenCalledTimes(3);
});

it('shows the latest update of a loaded thread', async () => {
  const pages = createThreadPages(clientWith(vi.fn().mockResolvedValue(page(['a', 'b']))));
  pages.show('ada', '');
  vi.advanceTimersByTime(0);
  await settle();
  // Thread c was never loaded and is not added, while b stays in the list even though it is
  // archived now.
  pages.update([makeThread('b', { archivedAt: 5 }), makeThread('c')]);
  pages.update([makeThread('a', { title: 'Taxes' })]);
  expect(pages.get().threads).toMatchObject([{ title: 'Taxes' }, { archivedAt: 5 }]);
});

it('prefers live thread data to an older loaded page', () => {
  const current = [makeThread('a', { busy: true }), makeThread('b')];
  const loaded = [makeThread('c'), makeThread('a')];
  // The busy a from the current list wins over the idle copy in the page, and only c is appended.
  expect(mergeThreads(current, loaded).map(({ threadId, busy }) => [threadId, busy])).toEqual([
    ['a', true],
    ['b', false],
    ['c', false],
  ]);
});
