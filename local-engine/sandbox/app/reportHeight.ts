import type { Send } from '../message';

/** Reports the height of the content whenever it changes. */
export function reportHeight(send: Send): void {
  // The start value differs from any real height, so an app with empty content also reports once.
  let reported = { height: -1, frame: 0 };

  function measure(): void {
    const root = document.documentElement;
    // `scrollHeight` is at least the height of the frame, so it cannot show that the content has
    // shrunk.
    const isOverflowing = root.scrollHeight > innerHeight;
    const height = isOverflowing ? root.scrollHeight : Math.ceil(root.offsetHeight);
    // Content that is always slightly taller than its frame would make the frame grow for ever.
    const isFeedbackLoop =
      height > innerHeight && height - innerHeight === reported.height - reported.frame;
    if (height === reported.height || isFeedbackLoop) return;
    reported = { height, frame: innerHeight };
    send({ type: 'tolva-canvas:height', height });
  }

  const observer = new ResizeObserver(measure);
  // While the document is loading, its content is not complete.
  window.addEventListener('DOMContentLoaded', () => {
    observer.observe(document.documentElement);
    observer.observe(document.body);
  });
  window.addEventListener('load', measure);
  window.addEventListener('resize', () => {
    if (document.readyState !== 'loading') measure();
  });
}
