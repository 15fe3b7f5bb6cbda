import { loadRoom } from './roomsStore';

const LOOK_EVERY_MS = 5000;

/** Whoever was put out and is let in again finds the room open by itself. */
export function awaitReturn(roomId: string): () => void {
  const look = () => document.hidden || void loadRoom(roomId).catch(() => {});
  const timer = setInterval(look, LOOK_EVERY_MS);
  return () => clearInterval(timer);
}
