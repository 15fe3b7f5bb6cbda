import { useEffect, useLayoutEffect, useRef } from 'react';

/** What stands open, each with its way back; the newest last. */
const ways: (() => void)[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

const depthOf = (state: unknown): number =>
  Number((state as { depth?: unknown } | null)?.depth) || 0;

/**
 * Keeps one entry in the browser's history for all that stands open. It waits a moment, since one
 * window often takes the place of another.
 */
function followWays({ history } = window): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    const depth = depthOf(history.state);
    if (depth > ways.length) history.go(ways.length - depth);
    for (let next = depth + 1; next <= ways.length; next += 1) {
      history.pushState({ ...history.state, depth: next }, '');
    }
  }, 50);
}

window.addEventListener('popstate', ({ state }) => {
  for (const goBack of ways.slice(depthOf(state)).reverse()) goBack();
  followWays();
});
// A reload closes everything, but keeps the history.
if (depthOf(history.state) > 0) followWays();

/** Lets Back of the browser or the phone do this as long as something stands open. */
export function useBack(onBack: (() => void) | null): void {
  const latest = useRef(onBack);
  useLayoutEffect(() => {
    latest.current = onBack;
  });
  const isOpen = onBack !== null;
  useEffect(() => {
    if (!isOpen) return;
    const goBack = () => latest.current?.();
    ways.push(goBack);
    followWays();
    return () => {
      ways.splice(ways.indexOf(goBack), 1);
      followWays();
    };
  }, [isOpen]);
}
