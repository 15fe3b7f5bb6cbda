import { useSyncExternalStore } from 'react';

const wide = '(min-width: 1100px)';

const isDocked = () => window.matchMedia(wide).matches;

function subscribe(notify: () => void): () => void {
  const query = window.matchMedia(wide);
  query.addEventListener('change', notify);
  return () => query.removeEventListener('change', notify);
}

/** Whether the panel has a column of its own, so that the chat stays in use beside it. */
export const useIsDocked = (): boolean => useSyncExternalStore(subscribe, isDocked);
