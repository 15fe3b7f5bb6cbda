import { useLayoutEffect, useRef } from 'react';

/** What stands open, each with its way back; the newest last. */
const ways: (() => void)[] = [];

const depthOf = (state: unknown): number =>
  Number((state as { depth?: unknown } | null)?.depth) || 0;

/** How many entries of this page in the browser's history stand for something open. */
let depth = depthOf(window.history.state);

function keepEntries(): void {
  while (depth < ways.length) {
    depth += 1;
    window.history.pushState({ ...window.history.state, depth }, '');
  }
}

window.addEventListener('popstate', ({ state }) => {
  const isBack = depthOf(state) < depth;
  depth = depthOf(state);
  const left = ways.slice(depth).reverse();
  for (const goBack of left) goBack();
  // What was closed otherwise has left its entry behind: taking it out at once could break off a
  // navigation that has just begun.
  if (isBack && left.length === 0) window.history.back();
  // Something may have refused to close.
  else setTimeout(keepEntries);
});

/** Lets Back of the browser or the phone do this as long as something stands open. */
export function useBack(onBack: (() => void) | null): void {
  const latest = useRef(onBack);
  useLayoutEffect(() => {
    latest.current = onBack;
  });
  const isOpen = onBack !== null;
  // With what is drawn: Back may come at once, and would still mean what stood there before.
  useLayoutEffect(() => {
    if (!isOpen) return;
    const goBack = () => latest.current?.();
    ways.push(goBack);
    keepEntries();
    return () => {
      ways.splice(ways.indexOf(goBack), 1);
    };
  }, [isOpen]);
}
