import { useEffect, useLayoutEffect, useRef } from 'react';

/** What stands open, each with its way back; the newest last. */
const ways: (() => void)[] = [];

/** What an entry of this page in the browser's history stands for. */
interface Entry {
  /** How many things stood open. */
  depth: number;
  /** What was shown below them, and how many places were shown before it. */
  place?: string | undefined;
  visit: number;
}

const readEntry = (state: unknown): Entry => ({ depth: 0, visit: 0, ...(state as Entry | null) });

let now = readEntry(window.history.state);
let shown: string | undefined;
/** Leads to a place; false when it is no longer there. */
let show: ((place: string) => boolean) | null = null;

function write(how: 'pushState' | 'replaceState', change: Partial<Entry>): void {
  now = { ...now, ...change };
  window.history[how]({ ...window.history.state, ...now }, '');
}

function keepEntries(): void {
  while (now.depth < ways.length) write('pushState', { depth: now.depth + 1 });
}

function goTo(place: string | undefined): boolean {
  if (place === undefined || place === shown || !show?.(place)) return false;
  shown = place;
  return true;
}

window.addEventListener('popstate', ({ state }) => {
  const before = now;
  now = readEntry(state);
  const isBack = now.depth < before.depth || (now.place !== undefined && now.visit < before.visit);
  const left = ways.slice(now.depth).reverse();
  for (const goBack of left) goBack();
  if (left.length > 0) {
    write('replaceState', { place: shown });
    // Something may have refused to close.
    setTimeout(keepEntries);
    return;
  }
  // What was closed otherwise has left its entry behind: taking it out at once could break off a
  // navigation that has just begun.
  if (!goTo(now.place) && isBack) window.history.back();
});

/** Lets Back of the browser or the phone do this as long as something stands open. */
export function useBack(onBack: (() => void) | null): void {
  const latest = useRef(onBack);
  useLayoutEffect(() => {
    latest.current = onBack;
  });
  const isOpen = onBack !== null;
  // Before it can be seen, or a quick Back would leave the page.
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

/** Lets Back and Forward lead to what was shown before; `onShow` tells whether it is still there. */
export function usePlace(place: string | undefined, onShow: (place: string) => boolean): void {
  const latest = useRef(onShow);
  useLayoutEffect(() => {
    latest.current = onShow;
  });
  useEffect(() => {
    show = (place) => latest.current(place);
    return () => {
      show = null;
    };
  }, []);
  useLayoutEffect(() => {
    if (place === undefined || place === shown) return;
    // An entry that stands for a window is taken: from most of them one goes on to another place.
    const isTaken = shown === undefined || now.depth > 0;
    shown = place;
    const depth = Math.min(now.depth, ways.length);
    write(isTaken ? 'replaceState' : 'pushState', { place, depth, visit: now.visit + 1 });
  }, [place]);
}
