import { phrase } from '../base/words/language';
import { workspaceOf } from '../context';
import { tellOfInbox } from '../homes/threads/inboxRows';
import { nameOfPerson, type Place } from './people';

/** Notes that somebody was let in by whoever asks. Who comes by a link knows it. */
export function noteArrival({ home, room }: Place, person: string): void {
  const sql = 'UPDATE members SET letInBy = ?, letInAt = ? WHERE home = ? AND person = ?';
  home.db.run(sql, home.person, home.clock.now(), room.id, person);
}

export const arrivalIdOf = ({ room }: Place): string => `arrival-${room.id}`;

/** What tells a person that they were let in, until they have looked in. */
export function describeArrival(place: Place) {
  const { home, room } = place;
  const arrival = home.db.first<{ letInBy: string; letInAt: number }>(
    'SELECT letInBy, letInAt FROM members WHERE home = ? AND person = ? AND letInBy IS NOT NULL',
    room.id,
    home.person,
  );
  if (!arrival) return [];
  const { title } = room.settings;
  const person = nameOfPerson(home, arrival.letInBy);
  return [
    {
      id: arrivalIdOf(place),
      kind: 'message',
      title: person,
      text: phrase(home, '**{person}** added you to the room “{room}”.', { person, room: title }),
      at: arrival.letInAt,
      unread: true,
      tab: 'inbox',
      room: { id: room.id, title },
    },
  ];
}

/** The person has looked in, or is done with the news. */
export function endArrival({ home, room }: Place): void {
  const sql = `UPDATE members SET letInBy = NULL, letInAt = NULL
    WHERE home = ? AND person = ? AND letInBy IS NOT NULL`;
  if (home.db.run(sql, room.id, home.person) > 0) tellOfInbox(workspaceOf(home, home.person));
}
