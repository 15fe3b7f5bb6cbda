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
  /** How many rows come before the first rendered one. */
  start: number;
  renderedRows: FeedRow[];
  /** Whether the newest row is rendered. */
  isAtEnd: boolean;
  window: RowWindow;
}

/** Renders a message when another part of the chat wants to scroll to it. */
function listenToJumps(window: RowWindow): () => void {
  // The caller looks for the message's element right after the event, so React must render
  // synchronously.
  const reveal = (id: unknown) => {
    if (typeof id === 'string' && id) flushSync(() => window.reveal(id));
  };
  const unsubscribe = onPageEvents({
    'tolva:reveal-message-seq62': (detail) => reveal(asRecord(detail).id),
    'tolva:find-open-seq62': (detail) => window.setLoadAll(asRecord(detail).open === true),
  });
  const handleClick = ({ target }: MouseEvent) => {
    const quote = target instanceof Element && target.closest('[data-reply-r12-quote]');
    if (quote) reveal(quote.getAttribute('data-reply-r12-quote'));
  };
  document.addEventListener('click', handleClick, true);
  return () => {
    unsubscribe();
    document.removeEventListener('click', handleClick, true);
  };
}

/**
 * Runs a callback after the current layout has been painted. Returns a function that cancels it.
 */
function afterNextPaint(run: () => void): () => void {
  let timer = 0;
  const frame = requestAnimationFrame(() => {
    // Scrolling to the end causes a second paint, which should not wait for the callback.
    timer = setTimeout(run, 32) as unknown as number;
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** Renders only a part of a long thread. */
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
  const renderedRows = useMemo(() => rows.slice(range.start, range.end), [rows, range]);

  useLayoutEffect(() => {
    window.update({ threadId, rows, range });
    // Keeps these rows rendered while rows before or after them change.
    if (!isHeld) feed.rows.set({ held: rows.length > 0 ? holdRows(threadId, rows, range) : null });
    return afterNextPaint(window.afterPaint);
  }, [window, feed, threadId, rows, range, isHeld]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs after each change of the rendered rows
  useLayoutEffect(() => {
    feed.afterLayout();
    emitPageEvent('tolva:window-changed-seq62');
  }, [feed, held]);

  useEffect(() => listenToJumps(window), [window]);

  return { start: range.start, renderedRows, isAtEnd: range.end === rows.length, window };
}
