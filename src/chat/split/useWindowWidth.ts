/*
 * Renders a component again when the window's inner width changes, and assumes 1440 px where there
 * is no window.
 */
import { useSyncExternalStore } from 'react';

/**
 * Defined outside the hook, so that React does not subscribe again on each render.
 */
export function watchResize(notify: () => void): () => void {
  window.addEventListener('resize', notify);
  return () => window.removeEventListener('resize', notify);
}

export const useWindowWidth = (): number =>
  useSyncExternalStore(
    watchResize,
    () => window.innerWidth,
    () => 1440,
  );
