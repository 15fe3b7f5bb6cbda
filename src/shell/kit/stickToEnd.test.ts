// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { stickToEnd } from './stickToEnd';

afterEach(() => vi.unstubAllGlobals());

/** A feed of 100 px; `grow` adds to it, and `draw` does what a browser does with each picture. */
function makeFeed() {
  // Does nothing until an observer is created, then runs the callback of the newest one.
  let resized = () => {};
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(told: () => void) {
        resized = told;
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
      // After 300 px are added, this event finds the feed at 400, which is 300 px from the end.
      // The position has not decreased since the last one, so the feed still follows and the
      // resize callback takes it to 700.
      feed.dispatchEvent(new Event('scroll'));
      resized();
    },
    isAtEnd: () => top === height - 100,
  };
}

it('stays at the end however much comes at once, and leaves whoever reads above alone', () => {
  const { feed, grow, draw, isAtEnd } = makeFeed();
  const follower = stickToEnd(feed);
  grow(300);
  draw();
  expect(isAtEnd()).toBe(true);
  feed.scrollTop -= 200;
  draw();
  grow(50);
  draw();
  expect(feed.scrollTop).toBe(500);
  // Moving down to 530 of 850 leaves 220 px to the end. That is not below the limit of 80, so
  // following does not resume.
  feed.scrollTop += 30;
  draw();
  expect(isAtEnd()).toBe(false);
  follower.pin();
  grow(300);
  draw();
  expect(isAtEnd()).toBe(true);
});
