/*
 * Turns wheel, touch, scrollbar and key events into calls on `intent`, with upward scrolling as a
 * positive number of pixels. `onLeave` runs only when a wheel or touch call returns true. The
 * listeners share one abort signal, so the returned function removes them together.
 */
import type { ScrollIntent } from './scrollIntent';

/**
 * Indexed by `deltaMode`: pixels, lines, pages. A turn of 3 lines up has `deltaY` -3 and is passed
 * on as 48.
 */
const wheelUnits = [1, 16, 800];
const upwardKeys = ['PageUp', 'ArrowUp', 'Home'];
/** The strip at the edge that counts as the scrollbar where it takes no room of its own. */
const thinScrollbar = 12;

function isOnScrollbar(feed: HTMLElement, x: number): boolean {
  const { left, right } = feed.getBoundingClientRect();
  const isWide = feed.offsetWidth - feed.clientWidth > 0;
  return x <= right && x >= (isWide ? left + feed.clientWidth : right - thinScrollbar);
}

const isField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input, textarea, select'));

/** Tells `intent` how the reader moves the feed; `onLeave` is called when he leaves its end. */
export function listenToGestures(
  feed: HTMLElement,
  intent: ScrollIntent,
  onLeave: () => void,
): () => void {
  const end = new AbortController();
  const options = { passive: true, signal: end.signal };
  let finger: number | null = null;

  feed.addEventListener(
    'wheel',
    ({ deltaY, deltaMode }) => {
      if (deltaY !== 0 && intent.wheel(-deltaY * (wheelUnits[deltaMode] ?? 1))) onLeave();
    },
    options,
  );
  feed.addEventListener(
    'touchmove',
    ({ touches }) => {
      const y = touches[0]?.clientY ?? null;
      if (y !== null && finger !== null && intent.touch(y - finger)) onLeave();
      finger = y;
    },
    options,
  );
  // Without this reset, the next touch would be measured from where the last finger was and count
  // as one large movement.
  const lift = () => {
    finger = null;
  };
  feed.addEventListener('touchstart', lift, options);
  feed.addEventListener('touchend', lift, options);

  feed.addEventListener(
    'pointerdown',
    ({ pointerType, clientX }) => {
      if (pointerType === 'mouse' && isOnScrollbar(feed, clientX)) intent.drag(true);
    },
    options,
  );
  // Listens on the window because the button may be released outside the feed. Without a drag in
  // progress, `drag(false)` changes nothing.
  const drop = () => intent.drag(false);
  window.addEventListener('pointerup', drop, options);
  window.addEventListener('pointercancel', drop, options);
  window.addEventListener(
    'keydown',
    ({ key, target }) => {
      if (upwardKeys.includes(key) && !isField(target)) intent.press();
    },
    options,
  );
  return () => end.abort();
}
