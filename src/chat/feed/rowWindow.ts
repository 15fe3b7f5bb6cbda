import type { ChatParts } from '../ChatParts';
import type { FeedRow } from '../message/feedRows';
import {
  holdRows,
  isShort,
  isTooLong,
  newestRows,
  type RowRange,
  rowsAround,
  withEarlierRows,
  withLaterRows,
} from './rowRange';
import { distanceFromEnd } from './scrollPin';

/**
 * More rows are rendered when the reader is closer than this to the first or last one, in pixels.
 */
const LOAD_DISTANCE = 600;
const retryAfterMs = 3000;

interface RenderedRows {
  threadId: string;
  rows: FeedRow[];
  range: RowRange;
}

export interface RowWindow {
  /** Call this after new rows have been laid out. */
  update(next: RenderedRows): void;
  /** Call this after the rows have been painted. More rows may follow then. */
  afterPaint(): void;
  /** Adds or removes rows to match the scroll position. Call it after each scroll. */
  adjustRange(): void;
  showEarlier(): void;
  reveal(messageId: string): void;
  setLoadAll(isWanted: boolean): void;
}

/**
 * Returns true while the reader has selected text or uses a form field. Rows must not be removed
 * then.
 */
function isInUse(feed: Element): boolean {
  const selection = document.getSelection();
  const isMarked = selection?.isCollapsed === false && feed.contains(selection.anchorNode);
  const { activeElement } = document;
  const isField = activeElement?.matches('input, textarea, select, [contenteditable]');
  return isMarked || (isField === true && feed.contains(activeElement));
}

/** Loads the page before the oldest message. Resolves to whether it has arrived. */
async function loadEarlierPage({ engine }: Pick<ChatParts, 'engine'>): Promise<boolean> {
  const { selection, selectedMessagesAllSeq65: before } = engine.get();
  if (!selection) return false;
  await engine.loadEarlier(selection.botId, selection.threadId);
  // The new rows must be laid out before the loop checks whether it needs another page.
  await new Promise((resolve) => setTimeout(resolve));
  const { selection: next, selectedMessagesAllSeq65: after } = engine.get();
  return next?.threadId !== selection.threadId || after[0]?.id !== before[0]?.id;
}

/** Decides which rows of a thread are rendered, and loads older messages when needed. */
export function createRowWindow(
  parts: Pick<ChatParts, 'engine' | 'feed' | 'view'>,
  now: () => number = Date.now,
): RowWindow {
  const { engine, feed, view } = parts;
  const { loading } = feed;
  let rendered: RenderedRows = { threadId: '', rows: [], range: { start: 0, end: 0 } };
  let isPainted = false;
  let targetId: string | null = null;
  let mustLoadAll = false;
  let failedAt = Number.NEGATIVE_INFINITY;

  const show = (range: RowRange, messageId?: string) =>
    feed.showRows(holdRows(rendered.threadId, rendered.rows, range), messageId);

  const seek = (messageId: string | null) => {
    targetId = messageId;
    loading.set({ isSeeking: messageId !== null });
  };
  const getTargetId = () => (loading.get().isSeeking ? targetId : null);

  function showMessage(messageId: string, mustScroll: boolean): boolean {
    const { rows, range } = rendered;
    const index = rows.findIndex(({ message }) => message?.id === messageId);
    const isShown = index >= range.start && index < range.end;
    if (index >= 0 && (mustScroll || !isShown)) {
      show(isShown ? range : rowsAround(index, rows.length), messageId);
    }
    return index >= 0;
  }

  const isNearTop = () => (feed.ref.current?.scrollTop ?? LOAD_DISTANCE) < LOAD_DISTANCE;

  function needsEarlierPage(): boolean {
    if (!engine.get().selectedHasEarlier) return false;
    return mustLoadAll || getTargetId() !== null || (rendered.range.start === 0 && isNearTop());
  }

  async function loadEarlierPages(): Promise<void> {
    if (loading.get().isLoading) return;
    loading.set({ isLoading: true });
    while (needsEarlierPage()) {
      if (await loadEarlierPage(parts)) continue;
      failedAt = now();
      break;
    }
    seek(null);
    loading.set({ isLoading: false });
  }

  function adjustRange(): void {
    const box = feed.ref.current;
    const { rows, range } = rendered;
    if (!box || rows.length === 0 || !isPainted) return;
    const hasManyRows = box.scrollHeight > 3 * (box.clientHeight + LOAD_DISTANCE);
    const canTrim = hasManyRows && view.get().editingId === null && !isInUse(box);

    if (range.start > 0 && (isNearTop() || isShort(range))) {
      show(withEarlierRows(range, canTrim));
    } else if (
      range.end < rows.length &&
      (distanceFromEnd(box) < LOAD_DISTANCE || isShort(range))
    ) {
      show(withLaterRows(range, rows.length, canTrim));
    } else if (isNearTop() && now() - failedAt > retryAfterMs) {
      if (needsEarlierPage()) void loadEarlierPages();
    } else if (feed.isFollowing() && !engine.get().busy && canTrim && isTooLong(range)) {
      show(newestRows(rows.length));
    }
  }

  return {
    adjustRange,

    afterPaint() {
      isPainted = true;
      adjustRange();
    },

    update(next) {
      isPainted = false;
      if (next.threadId !== rendered.threadId) seek(null);
      rendered = next;
      const messageId = getTargetId();
      if (messageId && next.rows.some(({ message }) => message?.id === messageId)) {
        seek(null);
        showMessage(messageId, true);
      }
    },

    showEarlier() {
      if (rendered.range.start > 0) show(withEarlierRows(rendered.range, false));
      else void loadEarlierPages();
    },

    reveal(messageId) {
      feed.announceScroll();
      seek(showMessage(messageId, false) ? null : messageId);
      if (getTargetId()) void loadEarlierPages();
    },

    setLoadAll(isWanted) {
      mustLoadAll = isWanted;
      if (isWanted) void loadEarlierPages();
    },
  };
}
