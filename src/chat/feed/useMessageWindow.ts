import { useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { emitPageEvent, onPageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import type { FeedRow } from '../message/feedRows';
import { findHeldRows, holdRows, newestRows } from './rowRange';
import { createRowWindow, type RowWindow } from './rowWindow';

export interface MessageWindow {
  /** How many rows stand above the first one in the page. */
  start: number;
  mounted: FeedRow[];
  /** Whether the newest row is among them. */
  isAtEnd: boolean;
  window: RowWindow;
}

/** Answers those who want to see a message that may not stand in the page. */
function listenToReveals(window: RowWindow): () => void {
  // Whoever asks looks for the message right after.
  const reveal = (id: unknown) => {
    if (typeof id === 'string' && id) flushSync(() => window.reveal(id));
  };
  const stopHearing = onPageEvents({
    'tolva:reveal-message-seq62': (detail) => reveal(asRecord(detail).id),
    'tolva:find-open-seq62': (detail) => window.wantAll(asRecord(detail).open === true),
  });
  const showQuoted = ({ target }: MouseEvent) => {
    const quote = target instanceof Element && target.closest('[data-reply-r12-quote]');
    if (quote) reveal(quote.getAttribute('data-reply-r12-quote'));
  };
  document.addEventListener('click', showQuoted, true);
  return () => {
    stopHearing();
    document.removeEventListener('click', showQuoted, true);
  };
}

/** Runs once what has just been laid out is on the screen. The result ends it. */
function afterPicture(run: () => void): () => void {
  let timer = 0;
  const frame = requestAnimationFrame(() => {
    // The scroll to the end brings a second picture, which must not wait either.
    timer = setTimeout(run, 32) as unknown as number;
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** Which rows of a long thread stand in the page. */
export function useMessageWindow(rows: FeedRow[]): MessageWindow {
  const parts = useChat();
  const { engine, feed } = parts;
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const held = useStore(feed.rows, (state) => state.held);
  const [window] = useState(() => createRowWindow(parts));
  const isHeld = held?.threadId === threadId;
  const range = useMemo(
    () => (isHeld ? findHeldRows(held, rows) : newestRows(rows.length, innerHeight)),
    [isHeld, held, rows],
  );
  const mounted = useMemo(() => rows.slice(range.start, range.end), [rows, range]);

  useLayoutEffect(() => {
    window.update({ threadId, rows, range });
    // From now on the rows stay, whatever comes before or after them.
    if (!isHeld) feed.rows.set({ held: rows.length > 0 ? holdRows(threadId, rows, range) : null });
    return afterPicture(window.continue);
  }, [window, feed, threadId, rows, range, isHeld]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each change of the window
  useLayoutEffect(() => {
    feed.settle();
    emitPageEvent('tolva:window-changed-seq62');
  }, [feed, held]);

  useEffect(() => listenToReveals(window), [window]);

  return { start: range.start, mounted, isAtEnd: range.end === rows.length, window };
}
