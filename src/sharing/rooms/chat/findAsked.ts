import type { Room } from '../../../engine/records/roomTypes';
import { findAddressees } from '../../../engine/roomAddressees';
import { parseRoomMentions } from '../mentions';
import { meIn } from '../roomRules';

/** The handles of the bots that will answer a draft, none where it is for people; null where nothing has
 * to be said about it, because no bot is there or nobody else. */
export function findAsked(room: Room, draft: string): string[] | null {
  const people = room.people.filter(({ role }) => role !== 'concierge');
  if (room.bots.length === 0 || people.length < 2) return null;
  const named = parseRoomMentions(draft, room);
  const isNamed = named.bots.length + named.people.length > 0;
  const asked = isNamed
    ? named.bots
    : findAddressees(draft, { ...room, people }, meIn(people)?.id ?? '');
  return room.bots.filter(({ id }) => asked?.includes(id)).map(({ handle }) => handle);
}
