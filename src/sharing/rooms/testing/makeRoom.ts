import { normalizeRoom } from '../../../engine/records/room';
import type { Room } from '../../../engine/records/roomTypes';

/**
 * Creates a room with the current user, another person and a bot, unless `record` overrides them.
 */
export function makeRoom(record: Record<string, unknown> = {}): Room {
  const room = normalizeRoom({
    id: 'r1',
    title: 'Summer fair',
    people: [
      { id: 'me', name: 'Ann Lee', role: 'owner', isMe: true },
      { id: 'guest', name: 'Guest One', role: 'member', online: true },
    ],
    bots: [{ id: 'owl', handle: 'owl', name: 'Owl' }],
    isAdmin: true,
    ...record,
  });
  if (!room) throw new Error('This is no room.');
  return room;
}
