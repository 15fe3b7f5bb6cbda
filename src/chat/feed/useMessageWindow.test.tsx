// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { createStore } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';
import { ChatContext, type ChatParts } from '../ChatParts';
import type { FeedRow } from '../message/feedRows';
import { createFeedControl } from './feedControl';
import { useMessageWindow } from './useMessageWindow';

/**
 * The arrays are built once, so the selector below returns the same reference for a thread on each
 * read and the hook sees `rows` change only when the thread changes.
 */
const threads: Record<string, FeedRow[]> = {
  empty: [],
  long: Array.from({ length: 500 }, (_, at) => ({
    key: `r${at}`,
    as: 'message',
    isContinued: false,
  })),
};

it('shows few rows again when a long thread is reopened after an empty one', () => {
  const engine = createStore({ selection: { threadId: 'long' } });
  const parts = { engine, feed: createFeedControl() } as unknown as ChatParts;
  const { result } = renderHook(
    () => useMessageWindow(useStore(engine, ({ selection }) => threads[selection.threadId] ?? [])),
    { wrapper: ({ children }) => <ChatContext value={parts}>{children}</ChatContext> },
  );
  const opened = result.current.renderedRows.length;
  // Widens the range first. Otherwise the last check would pass even if the old range were kept.
  act(() => result.current.window.showEarlier());
  expect(result.current.renderedRows.length).toBeGreaterThan(opened);

  // Each switch gets its own `act`, so the empty thread is really rendered and its layout effect
  // clears `held` before `long` returns.
  for (const threadId of ['empty', 'long']) act(() => engine.set({ selection: { threadId } }));
  expect(result.current.renderedRows).toHaveLength(opened);
});
