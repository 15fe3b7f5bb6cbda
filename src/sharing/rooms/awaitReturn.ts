import type { Store } from '../../engine/store';
import { loadRoom } from './roomsStore';

const LOOK_EVERY_MS = 5000;

/** Whoever was put out and is let in again finds the room open by itself. */
export function awaitReturn(
  roomId: string,
  engine: Pick<Store<{ inboxChanges: number }>, 'get' | 'subscribe'>,
): () => void {
  const look = () => document.hidden || void loadRoom(roomId).catch(() => {});
  const timer = setInterval(look, LOOK_EVERY_MS);
  let { inboxChanges } = engine.get();
  // The engine tells whoever is let in; the timer is for when nobody hears it.
  const leave = engine.subscribe(() => {
    const before = inboxChanges;
    ({ inboxChanges } = engine.get());
    if (inboxChanges !== before) look();
  });
  return () => {
    clearInterval(timer);
    leave();
  };
}
