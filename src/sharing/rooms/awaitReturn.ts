import { RoomsApi } from '../../engine/endpoints/rooms';
import { upsertRoom } from './roomsStore';

const LOOK_EVERY_MS = 5000;

/** Whoever was put out and is let in again finds the room open by itself. */
export function awaitReturn(roomId: string): () => void {
  const look = () => {
    if (document.hidden) return;
    const open = RoomsApi.get(roomId).then((room) => {
      if (room) upsertRoom({ ...room, accessRevoked: false });
    });
    open.catch(() => {});
  };
  const timer = setInterval(look, LOOK_EVERY_MS);
  return () => clearInterval(timer);
}
