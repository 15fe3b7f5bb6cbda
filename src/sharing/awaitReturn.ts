import type { Store } from '../engine/store';

const LOOK_EVERY_MS = 5000;

/** Looks again and again whether what was closed to the person is open by now, until the returned function
 * is called. */
export function awaitReturn(
  look: () => Promise<unknown>,
  engine: Pick<Store<{ inboxChanges: number }>, 'get' | 'subscribe'>,
): () => void {
  let isLooking = false;
  const lookOnce = async () => {
    if (document.hidden || isLooking) return;
    isLooking = true;
    await look().catch(() => {});
    isLooking = false;
  };
  const timer = setInterval(lookOnce, LOOK_EVERY_MS);
  document.addEventListener('visibilitychange', lookOnce);
  let { inboxChanges } = engine.get();
  // The engine tells whoever is let in; the timer is for when nobody hears it.
  const leave = engine.subscribe(() => {
    const before = inboxChanges;
    ({ inboxChanges } = engine.get());
    if (inboxChanges !== before) void lookOnce();
  });
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', lookOnce);
    leave();
  };
}
