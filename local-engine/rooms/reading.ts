import { workspaceOf } from '../context';
import { tellOfInbox } from '../homes/threads/inboxRows';
import { endArrival } from './arrivals';
import type { Place } from './people';

/** From so many new messages on a summary is worth reading. */
const MANY = 10;

/** What people had missed when they opened a room; as long as they have it open. */
const missed = new Map<string, number>();
const nameOf = ({ home, room }: Place): string => `${room.id} ${home.person}`;

/** Somebody's own words are never new to them, and all that a bot says in one turn counts once. */
export const countUnread = ({ home, room }: Place): number =>
  home.db.first<{ count: number }>(
    `SELECT COUNT(DISTINCT IFNULL(turnId, id)) AS count FROM messages
      WHERE threadId = ?1 AND record ->> 'kind' = 'text' AND record ->> 'authorId' IS NOT ?3
        AND seq > (SELECT readTo FROM members WHERE home = ?2 AND person = ?3)`,
    room.threadId,
    room.id,
    home.person,
  )?.count ?? 0;

/** The place up to which somebody has read. */
export const placeReadTo = ({ home, room }: Place): number =>
  home.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM messages WHERE threadId = ?1
      AND seq <= (SELECT readTo FROM members WHERE home = ?2 AND person = ?3)`,
    room.threadId,
    room.id,
    home.person,
  )?.count ?? 0;

export function countMissed(place: Place): number {
  const known = missed.get(nameOf(place));
  if (known !== undefined) return known;
  const unread = countUnread(place);
  return unread >= MANY ? unread : 0;
}

/** Notes that somebody has read up to a place, or all. */
export function markRead({ home, room }: Place, place = Number.MAX_SAFE_INTEGER): void {
  const sql = `UPDATE members SET readTo = MAX(readTo, IFNULL(
      (SELECT MAX(seq) FROM (SELECT seq FROM messages WHERE threadId = ? ORDER BY seq LIMIT ?)), 0))
    WHERE home = ? AND person = ?`;
  home.db.run(sql, room.threadId, Math.floor(place), room.id, home.person);
  const seen = `UPDATE members SET mentionId = NULL WHERE home = ? AND person = ?
    AND readTo >= (SELECT seq FROM messages WHERE id = mentionId)`;
  if (home.db.run(seen, room.id, home.person) > 0) tellOfInbox(workspaceOf(home, home.person));
}

export function beginReading(place: Place): void {
  place.home.db.attempt(() => endArrival(place));
  missed.set(nameOf(place), countMissed(place));
}

export function endReading(place: Place): void {
  missed.delete(nameOf(place));
}

export function catchUp(place: Place): void {
  markRead(place);
  if (missed.has(nameOf(place))) missed.set(nameOf(place), 0);
}
