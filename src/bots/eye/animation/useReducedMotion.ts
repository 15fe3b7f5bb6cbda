/*
 * Lets a component render again when the user's reduced-motion preference changes, and reports
 * false where `matchMedia` does not exist.
 */
import { useSyncExternalStore } from 'react';

const query = '(prefers-reduced-motion: reduce)';

function subscribe(notify: () => void): () => void {
  const preference = window.matchMedia?.(query);
  preference?.addEventListener('change', notify);
  return () => preference?.removeEventListener('change', notify);
}

const isReduced = () => window.matchMedia?.(query).matches ?? false;

export const useReducedMotion = () => useSyncExternalStore(subscribe, isReduced);
