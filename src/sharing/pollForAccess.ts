import type { Store } from '../engine/store';

const POLL_INTERVAL_MS = 5000;

/** Repeats `check` while the user has no access to something. Returns a function that stops it. */
export function pollForAccess(
  check: () => Promise<unknown>,
  engine: Pick<Store<{ inboxChanges: number }>, 'get' | 'subscribe'>,
): () => void {
  let isChecking = false;
  const checkOnce = async () => {
    if (document.hidden || isChecking) return;
    isChecking = true;
    await check().catch(() => {});
    isChecking = false;
  };
  const timer = setInterval(checkOnce, POLL_INTERVAL_MS);
  document.addEventListener('visibilitychange', checkOnce);
  let { inboxChanges } = engine.get();
  // The engine sends an event when the user gets access again. The interval is the fallback if
  // the event does not arrive.
  const unsubscribe = engine.subscribe(() => {
    const before = inboxChanges;
    ({ inboxChanges } = engine.get());
    if (inboxChanges !== before) void checkOnce();
  });
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', checkOnce);
    unsubscribe();
  };
}
