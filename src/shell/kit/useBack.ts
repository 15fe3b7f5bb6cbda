import { useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { createWayBack } from './wayBack';

let showPlace: ((place: string) => boolean) | null = null;
const wayBack = createWayBack(window.history, (place) => showPlace?.(place) ?? false);
window.addEventListener('popstate', ({ state }) => wayBack.arrive(state));

let opened = 0;

/** Lets Back of the browser or the phone do this as long as something stands open. */
export function useBack(onBack: (() => void) | null): void {
  const latest = useRef(onBack);
  useLayoutEffect(() => {
    latest.current = onBack;
  });
  const isOpen = onBack !== null;
  // A window is drawn before what stands in it, but its effects run after.
  const order = useMemo(() => (isOpen ? ++opened : null), [isOpen]);
  // Before it can be seen, or a quick Back would leave the page.
  useLayoutEffect(() => {
    if (order !== null) return wayBack.open({ order, goBack: () => latest.current?.() });
  }, [order]);
}

/** Lets Back and Forward lead to what was shown before; `onShow` tells whether it is still there. */
export function usePlace(place: string | undefined, onShow: (place: string) => boolean): void {
  const latest = useRef(onShow);
  useLayoutEffect(() => {
    latest.current = onShow;
  });
  useEffect(() => {
    showPlace = (next) => latest.current(next);
    return () => {
      showPlace = null;
    };
  }, []);
  useLayoutEffect(() => {
    if (place !== undefined) wayBack.showPlace(place);
  }, [place]);
}
