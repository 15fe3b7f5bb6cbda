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
  // Numbered during the render, because a dialog renders before its content but runs its effects
  // later.
  const order = useMemo(() => (isOpen ? ++openCount : null), [isOpen]);
  // In a layout effect, because a quick press of Back would otherwise leave the page.
  useLayoutEffect(() => {
    if (order !== null) return backStack.open({ order, goBack: () => latest.current?.() });
  }, [order]);
}

/**
 * Adds the shown place to the browser's history, for Back and Forward. `onShow` opens a place and
 * returns whether it still exists.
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
