import type { Send } from '../message';

/** Reports the height of the content whenever it changes. */
export function reportHeight(send: Send): void {
  // Also an app whose content takes no room tells that it is there.
  let reported = { height: -1, frame: 0 };

  function measure(): void {
    const root = document.documentElement;
    // The scroll height is never below the frame's own, which would keep a shrunken app tall.
    const isOverflowing = root.scrollHeight > innerHeight;
    const height = isOverflowing ? root.scrollHeight : Math.ceil(root.offsetHeight);
    // Content that is always a little taller than its frame would grow with it for ever.
    const isChasing =
      height > innerHeight && height - innerHeight === reported.height - reported.frame;
    if (height === reported.height || isChasing) return;
    reported = { height, frame: innerHeight };
    send({ type: 'tolva-canvas:height', height });
  }

  const observer = new ResizeObserver(measure);
  // A page that is still being read would seem lower than it is.
  window.addEventListener('DOMContentLoaded', () => {
    observer.observe(document.documentElement);
    observer.observe(document.body);
  });
  window.addEventListener('load', measure);
  window.addEventListener('resize', () => {
    if (document.readyState !== 'loading') measure();
  });
}
