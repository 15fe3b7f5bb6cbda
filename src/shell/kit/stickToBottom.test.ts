// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { stickToBottom } from './stickToBottom';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * A feed with a height of 100 px. `grow` adds content, and `draw` does what a browser does in
 * each frame.
 */
function makeFeed() {
  // Holds the callback of the last ResizeObserver created. The stub has to be in place before
  // stickToBottom creates its observer, so makeFeed runs first.
  let resized = () => {};
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(onResize: () => void) {
        resized = onResize;
      }
      observe() {}
      disconnect() {}
    },
  );
  const feed = document.createElement('div');
  let [height, top] = [500, 0];
  Object.defineProperties(feed, {
    clientHeight: { value: 100 },
    scrollHeight: { get: () => height },
    scrollTop: {
      get: () => top,
      set: (wanted: number) => {
        // Stops at the last possible position, as a browser does: setting 500 on a height of 500
        // gives 400.
        top = Math.min(wanted, height - 100);
      },
    },
  });
  return {
    feed,
    grow: (by: number) => {
      height += by;
    },
    draw: () => {
      // The scroll event comes before the resize callback, as in a browser's frame. The follower
      // therefore sees the grown height while scrollTop still has its old value.
      feed.dispatchEvent(new Event('scroll'));
      resized();
    },
    isAtEnd: () => top === height - 100,
  };
}

it('scrolls to new content at the end, but not while the user reads above', () => {
  const { feed, grow, draw, isAtEnd } = makeFeed();
  const follower = stickToBottom(feed);
  grow(300);
  draw();
  expect(isAtEnd()).toBe(true);
  feed.scrollTop -= 200;
  draw();
  grow(50);
  draw();
  expect(feed.scrollTop).toBe(500);
  feed.scrollTop += 30;
  draw();
  expect(isAtEnd()).toBe(false);
  follower.scrollToBottom();
  grow(300);
  draw();
  expect(isAtEnd()).toBe(true);
});

it.each([
  ['its click event has fired', ['pointerup', 'click'], 0],
  ['300 ms after a touch ended without a click event', ['pointerup'], 300],
  ['300 ms after the touch became a scroll gesture', ['pointercancel'], 300],
  ['300 ms after the context menu opened', ['contextmenu'], 300],
])('keeps a pressed element in its place until %s', (_, events, ms) => {
  vi.useFakeTimers();
  const { feed, grow, draw, isAtEnd } = makeFeed();
  const follower = stickToBottom(feed);
  feed.dispatchEvent(new Event('pointerdown'));
  grow(300);
  draw();
  for (const type of events) window.dispatchEvent(new Event(type));
  // One millisecond before the timer ends, the feed must still be at 400. In the click case the
  // delay is 0 ms, but the timer still needs the clock to advance, so the feed does not scroll
  // within the event itself.
  if (ms > 0) vi.advanceTimersByTime(ms - 1);
  expect(feed.scrollTop).toBe(400);
  vi.advanceTimersByTime(1);
  expect(isAtEnd()).toBe(true);
  follower.stop();
});

it('does not scroll after a click near the end when there is no new content', () => {
  vi.useFakeTimers();
  const { feed } = makeFeed();
  const follower = stickToBottom(feed);
  // At 370 the feed is 30 px from the bottom and still counts as following, so a call of follow
  // would move it to 400. No resize asked to scroll during this press, so its release does not
  // call follow.
  feed.scrollTop -= 30;
  feed.dispatchEvent(new Event('scroll'));
  feed.dispatchEvent(new Event('pointerdown'));
  window.dispatchEvent(new Event('click'));
  vi.runAllTimers();
  expect(feed.scrollTop).toBe(370);
  follower.stop();
});
