import { notFound, Refusal } from '../base/http/refusal';
import { type Line, sayLine } from '../base/words/wording';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { findRoom, homeOf, type Room, tellRoom } from '../homes/rooms';
import { tellOfInbox } from '../homes/threads/inboxRows';
import { knownNameOf } from '../people/names';
import { noteVisit } from '../people/visits';

export type Role = 'owner' | 'admin' | 'member' | 'guest';

export interface Member {
  id: string;
  role: Role;
  name: string;
}

/** How a person is called in words that several people read. */
export const personAsLine = (engine: Engine, id: string): Line =>
  knownNameOf(engine, id) ?? { text: 'Owner' };

/** A person as `reader` knows them. */
export const nameOfPerson = (reader: Workspace, id: string): string =>
  sayLine(reader, personAsLine(reader, id));

export const listMembers = (w: Workspace, { id }: Pick<Room, 'id'>): Member[] =>
  w.db
    .all<Omit<Member, 'name'>>(
      'SELECT person AS id, role FROM members WHERE home = ? ORDER BY rowid',
      id,
    )
    .map((member) => ({ ...member, name: nameOfPerson(w, member.id) }));

const roleIn = ({ db }: Pick<Engine, 'db'>, roomId: string, person: string): Role | undefined =>
  db.first<{ role: Role }>('SELECT role FROM members WHERE home = ? AND person = ?', roomId, person)
    ?.role;

/** Whether somebody may be in a room at this moment. */
export function isIn(engine: Engine, { id, endsAt, ownerId }: Room, person: string): boolean {
  const isOver = endsAt !== null && endsAt <= engine.clock.now() && person !== ownerId;
  return !isOver && roleIn(engine, id, person) !== undefined;
}

export const isAdmin = (w: Workspace, { id }: Pick<Room, 'id'>): boolean =>
  ['owner', 'admin'].includes(roleIn(w, id, w.person) ?? '');

export interface Place {
  room: Room;
  /** Its home in the hands of whoever asks. */
  home: Workspace;
}

/** Lets a member in. To everybody else the room does not exist. */
export function enter(w: Workspace, id: string): Place {
  const room = findRoom(w, id);
  if (!isIn(w, room, w.person)) throw notFound('room');
  return { room, home: homeOf(w, room) };
}

export function needRoomAdmin({ home, room }: Place): void {
  if (isAdmin(home, room)) return;
  throw new Refusal(403, 'not_room_admin', 'Only an admin of this room may do that.');
}

export const listRooms = (w: Workspace): Room[] =>
  w.db
    .all<{ home: string }>(
      `SELECT home FROM members JOIN rooms ON rooms.id = home
        JOIN threads ON threads.id = threadId WHERE person = ? ORDER BY updatedAt DESC`,
      w.person,
    )
    .map(({ home }) => findRoom(w, home))
    .filter((room) => isIn(w, room, w.person));

/** All pages of a person read anew which rooms there are, whether one of them is open or not. */
function tellOfRooms(engine: Engine, person: string): void {
  tellOfInbox(workspaceOf(engine, person));
}

/** Whoever comes begins to read with what is said from then on: before it nothing is new to them. False
 * for somebody who is there already. */
export function addMember(
  engine: Engine,
  { id, threadId, settings }: Room,
  person: string,
): boolean {
  const role: Role = settings.kind === 'client_portal' ? 'guest' : 'member';
  const added = engine.db.run(
    `INSERT OR IGNORE INTO members (home, person, role, readTo)
      SELECT ?, ?, ?, IFNULL(MAX(seq), 0) FROM messages WHERE threadId = ?`,
    id,
    person,
    role,
    threadId,
  );
  if (added === 0) return false;
  noteVisit(engine, id, person);
  tellRoom(workspaceOf(engine, id), id, 'participant', { participantId: person });
  tellOfRooms(engine, person);
  return true;
}

/** From this moment on they hear nothing more. */
export function removeMember({ home, room }: Place, person: string): void {
  if (person === room.ownerId) {
    throw new Refusal(409, 'owner_stays', 'The owner cannot be put out of the room.');
  }
  const sql = 'DELETE FROM members WHERE home = ? AND person = ?';
  if (home.db.run(sql, room.id, person) === 0) throw notFound('participant');
  tellRoom(home, room.id, 'revoked', { participantId: person });
  tellOfRooms(home, person);
  home.db.afterCommit(() => home.events.dismiss());
}
