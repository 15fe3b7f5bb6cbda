import { useSyncExternalStore } from 'react';

function subscribe(notify: () => void): () => void {
  const timer = window.setInterval(notify, 60_000);
  return () => window.clearInterval(timer);
}

/** Changes at midnight: what was "14:32" is then a date. */
export const useToday = () => useSyncExternalStore(subscribe, () => new Date().toDateString());
