import type { Room } from '../../../engine/records/roomTypes';
import { findAddressees } from '../../../engine/roomAddressees';
import { parseRoomMentions } from '../mentions';
import { findMe } from '../roomRules';

/**
 * Returns the handles of the bots that will answer the draft. An empty list means that the draft
 * is for people. Returns null if no hint is needed, because the room has no bots or only one
 * person.
 */
export function findAnsweringBots(room: Room, draft: string): string[] | null {
  const people = room.people.filter(({ role }) => role !== 'concierge');
  if (room.bots.length === 0 || people.length < 2) return null;
  const mentions = parseRoomMentions(draft, room);
  const hasMentions = mentions.bots.length + mentions.people.length > 0;
  const botIds = hasMentions
    ? mentions.bots
    : findAddressees(draft, { ...room, people }, findMe(people)?.id ?? '');
  return room.bots.filter(({ id }) => botIds?.includes(id)).map(({ handle }) => handle);
}
