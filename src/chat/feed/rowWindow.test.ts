// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { connectedEngine, makeMessage } from '../../shell/engineState/testEngine';
import { makeChatParts } from '../testing/testChat';
import { findHeldRows, holdRows, newestRows } from './rowRange';
import { createRowWindow } from './rowWindow';

const thread = Array.from({ length: 500 }, (_, at) => makeMessage(`m${at}`, at + 1));

/** A thread of 500 messages that the engine returns in pages of 100. */
async function openLongThread() {
  // `before` is exclusive: a page ends just before that message. Without it, the page is `m400` to
  // `m499`. `hasMore` turns false with the page that starts at `m0`.
  const test = await connectedEngine(({ calls }) => {
    calls.getThread.mockImplementation(async (_threadId, _isDefault, before) => {
      const end = before ? thread.findIndex(({ id }) => id === before) : thread.length;
      const messages = thread.slice(Math.max(0, end - 100), end);
      return { messages, hasMore: end > 100, activeLeafId: null };
    });
  });
  const parts = makeChatParts(test);
  const window = createRowWindow(parts);
  /** Does what the feed does in each render. */
  const drawnIds = () => {
    const { selection, selectedMessages } = test.engine.get();
    const threadId = selection?.threadId ?? '';
    const rows = selectedMessages.map((message) => ({
      key: message.id,
      as: 'message' as const,
      message,
      isContinued: false,
    }));
    // Only the first render picks the newest rows. Later renders find the held rows again by key,
    // so a page added before them does not shift what is shown.
    const held = parts.feed.rows.get().held ?? holdRows(threadId, rows, newestRows(rows.length));
    parts.feed.rows.set({ held });
    const range = findHeldRows(held, rows);
    window.update({ threadId, rows, range });
    return rows.slice(range.start, range.end).map(({ key }) => key);
  };
  // `reveal` depends on this: `update` must receive each loaded page to notice that the message it
  // seeks has arrived.
  test.engine.subscribe(drawnIds);
  return { test, window, feed: parts.feed, loading: parts.feed.loading, drawnIds };
}

it('shows few rows of an opened thread first, and more after the first paint', async () => {
  const { window, feed, drawnIds } = await openLongThread();
  feed.ref.current = document.createElement('div');
  const opened = drawnIds().length;
  // The feed has scrolled to its end.
  window.adjustRange();
  // `update` has marked the rows as not yet painted, so `adjustRange` leaves the range alone until
  // `afterPaint` is called.
  expect(drawnIds()).toHaveLength(opened);
  // jsdom has no layout, so `scrollTop` is 0 and the feed counts as near its top, which asks for
  // earlier rows.
  window.afterPaint();
  expect(drawnIds().length).toBeGreaterThan(opened);
});

it('loads and shows a message from far back in the thread', async () => {
  const { test, window, loading, drawnIds } = await openLongThread();
  expect(drawnIds()).toContain('m499');

  // `m3` is four pages before the first one. Both flags are set before the first request is
  // awaited, so they can be checked at once.
  window.reveal('m3');
  expect(loading.get()).toEqual({ isLoading: true, isSeeking: true });
  await vi.waitFor(() => expect(loading.get()).toEqual({ isLoading: false, isSeeking: false }));
  expect(drawnIds()).toContain('m3');
  // All 500 messages are loaded by now, but only the rows around `m3` are rendered.
  expect(drawnIds()).not.toContain('m499');
  expect(test.engine.get().selectedMessages).toHaveLength(500);
});

it('stops loading older messages after a failed request', async () => {
  const { test, window, loading, drawnIds } = await openLongThread();
  drawnIds();
  const { getThread } = test.calls;
  // Forgets the request that opened the thread, so that only those made by `setLoadAll` are
  // counted.
  getThread.mockClear();
  getThread.mockRejectedValue(new Error('offline'));
  window.setLoadAll(true);
  await vi.waitFor(() => expect(loading.get().isLoading).toBe(false));
  // More messages are still wanted, but the oldest message has not changed after the request, and
  // that ends the loop.
  expect(getThread).toHaveBeenCalledTimes(1);
});
