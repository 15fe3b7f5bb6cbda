/*
 * Translates the browser's input events on the feed into the calls that `intent` understands.
 * Wheel and touch report a distance and may end in `onLeave`, while the scrollbar and keys only
 * report that the reader is scrolling. The caller must run the returned function to remove the
 * listeners, some of which are on the window.
 */
import type { ScrollIntent } from './scrollIntent';

const pixelsPerWheelUnit = [1, 16, 800];
const upwardKeys = ['PageUp', 'ArrowUp', 'Home'];
/**
 * Width in pixels of the area that counts as the scrollbar if the scrollbar takes no space of its
 * own.
 */
const OVERLAY_SCROLLBAR_WIDTH = 12;

function isOnScrollbar(feed: HTMLElement, x: number): boolean {
  const { left, right } = feed.getBoundingClientRect();
  const hasClassicScrollbar = feed.offsetWidth - feed.clientWidth > 0;
  // A feed from x = 0 to 400 with a `clientWidth` of 385 matches from 385 on. Without a scrollbar
  // that takes space, it matches from 388 on.
  return (
    x <= right &&
    x >= (hasClassicScrollbar ? left + feed.clientWidth : right - OVERLAY_SCROLLBAR_WIDTH)
  );
}

const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input, textarea, select'));

/**
 * Reports the reader's scroll gestures to `intent`. Calls `onLeave` when the reader scrolls up
 * from the end.
 */
export function listenToScrollGestures(
  feed: HTMLElement,
  intent: ScrollIntent,
  onLeave: () => void,
): () => void {
  const abortController = new AbortController();
  const options = { passive: true, signal: abortController.signal };
  let lastTouchY: number | null = null;

  feed.addEventListener(
    'wheel',
    ({ deltaY, deltaMode }) => {
      if (deltaY !== 0 && intent.wheel(-deltaY * (pixelsPerWheelUnit[deltaMode] ?? 1))) onLeave();
    },
    options,
  );
  feed.addEventListener(
    'touchmove',
    ({ touches }) => {
      // The first move of a touch only stores its position. A finger that moves down scrolls the
      // content up, so a growing y counts as upward.
      const y = touches[0]?.clientY ?? null;
      if (y !== null && lastTouchY !== null && intent.touch(y - lastTouchY)) onLeave();
      lastTouchY = y;
    },
    options,
  );
  const resetTouch = () => {
    lastTouchY = null;
  };
  feed.addEventListener('touchstart', resetTouch, options);
  feed.addEventListener('touchend', resetTouch, options);

  feed.addEventListener(
    'pointerdown',
    ({ pointerType, clientX }) => {
      if (pointerType === 'mouse' && isOnScrollbar(feed, clientX)) intent.drag(true);
    },
    options,
  );
  const endDrag = () => intent.drag(false);
  window.addEventListener('pointerup', endDrag, options);
  window.addEventListener('pointercancel', endDrag, options);
  window.addEventListener(
    'keydown',
    ({ key, target }) => {
      // In a text field these keys move the caret, so they must not count as scrolling.
      if (upwardKeys.includes(key) && !isTextField(target)) intent.press();
    },
    options,
  );
  return () => abortController.abort();
}
