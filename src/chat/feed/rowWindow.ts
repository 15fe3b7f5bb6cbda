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

/** How near the reader comes to the last row in the page before the next ones are added. */
const edge = 600;
const retryAfterMs = 3000;

interface Shown {
  threadId: string;
  rows: FeedRow[];
  range: RowRange;
}

export interface RowWindow {
  /** Takes over what has just been laid out. */
  update(next: Shown): void;
  /** What was taken over is on the screen: now others may follow. */
  continue(): void;
  /** The feed was scrolled. */
  lookAround(): void;
  showEarlier(): void;
  reveal(messageId: string): void;
  wantAll(isWanted: boolean): void;
}

/** What must not go while the reader is at it: a marked text, a form that he fills in. */
function isInUse(feed: Element): boolean {
  const selection = document.getSelection();
  const isMarked = selection?.isCollapsed === false && feed.contains(selection.anchorNode);
  const { activeElement } = document;
  const isField = activeElement?.matches('input, textarea, select, [contenteditable]');
  return isMarked || (isField === true && feed.contains(activeElement));
}

/** Loads the page before the oldest message; answers whether it has come. */
async function loadPage({ engine }: Pick<ChatParts, 'engine'>): Promise<boolean> {
  const { selection, selectedMessagesAllSeq65: before } = engine.get();
  if (!selection) return false;
  await engine.loadEarlier(selection.botId, selection.threadId);
  // What has come must stand in its place before anybody is asked whether he wants more.
  await new Promise((resolve) => setTimeout(resolve));
  const { selection: next, selectedMessagesAllSeq65: after } = engine.get();
  return next?.threadId !== selection.threadId || after[0]?.id !== before[0]?.id;
}

/** Decides which rows of a thread stand in the page, and loads older ones when they are wanted. */
export function createRowWindow(
  parts: Pick<ChatParts, 'engine' | 'feed' | 'view'>,
  now: () => number = Date.now,
): RowWindow {
  const { engine, feed, view } = parts;
  const { loading } = feed;
  let shown: Shown = { threadId: '', rows: [], range: { start: 0, end: 0 } };
  let isOnScreen = false;
  let soughtId: string | null = null;
  let isAllWanted = false;
  let failedAt = Number.NEGATIVE_INFINITY;

  const show = (range: RowRange, messageId?: string) =>
    feed.showRows(holdRows(shown.threadId, shown.rows, range), messageId);

  const seek = (messageId: string | null) => {
    soughtId = messageId;
    loading.set({ isSeeking: messageId !== null });
  };
  const getSought = () => (loading.get().isSeeking ? soughtId : null);

  function showMessage(messageId: string, mustScroll: boolean): boolean {
    const { rows, range } = shown;
    const index = rows.findIndex(({ message }) => message?.id === messageId);
    const isShown = index >= range.start && index < range.end;
    if (index >= 0 && (mustScroll || !isShown)) {
      show(isShown ? range : rowsAround(index, rows.length), messageId);
    }
    return index >= 0;
  }

  const isNearTop = () => (feed.ref.current?.scrollTop ?? edge) < edge;

  function isMoreWanted(): boolean {
    if (!engine.get().selectedHasEarlier) return false;
    return isAllWanted || getSought() !== null || (shown.range.start === 0 && isNearTop());
  }

  async function load(): Promise<void> {
    if (loading.get().isLoading) return;
    loading.set({ isLoading: true });
    while (isMoreWanted()) {
      if (await loadPage(parts)) continue;
      failedAt = now();
      break;
    }
    seek(null);
    loading.set({ isLoading: false });
  }

  function lookAround(): void {
    const box = feed.ref.current;
    const { rows, range } = shown;
    if (!box || rows.length === 0 || !isOnScreen) return;
    const isAmple = box.scrollHeight > 3 * (box.clientHeight + edge);
    const mayCut = isAmple && view.get().editingId === null && !isInUse(box);

    if (range.start > 0 && (isNearTop() || isShort(range))) {
      show(withEarlierRows(range, mayCut));
    } else if (range.end < rows.length && (distanceFromEnd(box) < edge || isShort(range))) {
      show(withLaterRows(range, rows.length, mayCut));
    } else if (isNearTop() && now() - failedAt > retryAfterMs) {
      if (isMoreWanted()) void load();
    } else if (feed.isFollowing() && !engine.get().busy && mayCut && isTooLong(range)) {
      show(newestRows(rows.length));
    }
  }

  return {
    lookAround,

    continue() {
      isOnScreen = true;
      lookAround();
    },

    update(next) {
      isOnScreen = false;
      if (next.threadId !== shown.threadId) seek(null);
      shown = next;
      const messageId = getSought();
      if (messageId && next.rows.some(({ message }) => message?.id === messageId)) {
        seek(null);
        showMessage(messageId, true);
      }
    },

    showEarlier() {
      if (shown.range.start > 0) show(withEarlierRows(shown.range, false));
      else void load();
    },

    reveal(messageId) {
      feed.expectJump();
      seek(showMessage(messageId, false) ? null : messageId);
      if (getSought()) void load();
    },

    wantAll(isWanted) {
      isAllWanted = isWanted;
      if (isWanted) void load();
    },
  };
}
