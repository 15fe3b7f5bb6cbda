import { useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { createBackStack } from './backStack';

let openPlace: ((place: string) => boolean) | null = null;
const backStack = createBackStack(window.history, (place) => openPlace?.(place) ?? false);
window.addEventListener('popstate', ({ state }) => backStack.onPopState(state));

let openCount = 0;

/**
 * Calls `onBack` when the user goes back in the browser or on the phone. Pass null while nothing
 * is open.
 */
export function useBack(onBack: (() => void) | null): void {
  const latest = useRef(onBack);
  useLayoutEffect(() => {
    latest.current = onBack;
  });
  const isOpen = onBack !== null;
  // The number shows which dialog was opened last. It is assigned during the render, because a
  // dialog renders before its content but runs its effects afterwards.
  const order = useMemo(() => (isOpen ? ++openCount : null), [isOpen]);
  // A layout effect registers the dialog early enough. Otherwise, a quick press of Back would
  // leave the page.
  useLayoutEffect(() => {
    if (order !== null) return backStack.open({ order, goBack: () => latest.current?.() });
  }, [order]);
}

/**
 * Adds the shown place, such as a thread, to the browser's history. When the user goes back or
 * forward, `onShow` opens a place and returns whether it still exists.
 */
export function useHistoryPlace(
  place: string | undefined,
  onShow: (place: string) => boolean,
): void {
  const latest = useRef(onShow);
  useLayoutEffect(() => {
    latest.current = onShow;
  });
  useEffect(() => {
    openPlace = (next) => latest.current(next);
    return () => {
      openPlace = null;
    };
  }, []);
  useLayoutEffect(() => {
    if (place !== undefined) backStack.showPlace(place);
  }, [place]);
}
