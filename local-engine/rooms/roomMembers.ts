import { ApiError, notFound } from '../base/http/apiError';
import { formatLine, type TextLine } from '../base/texts/translatableText';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { recordVisit } from '../people/visits';
import {
  getRoomWorkspace,
  parseRoom,
  publishRoomEvent,
  type Room,
  type RoomRow,
  requireRoom,
} from '../workspaces/rooms';
import { publishInbox } from '../workspaces/threads/inboxRows';
import { createNameReader } from './memberNames';

export type Role = 'owner' | 'admin' | 'member' | 'guest';

export interface Member {
  id: string;
  role: Role;
  name: string;
}

/** Returns a name that can be shown to readers of different languages. */
export const getTranslatableName = (w: Workspace, id: string): TextLine => createNameReader(w)(id);

export const getPersonName = (reader: Workspace, id: string): string =>
  formatLine(reader, getTranslatableName(reader, id));

export function listMembers(w: Workspace, room: Pick<Room, 'id'>): Member[] {
  const getName = createNameReader(getRoomWorkspace(w, room));
  return w.db
    .all<Omit<Member, 'name'>>(
      'SELECT person AS id, role FROM members WHERE home = ? ORDER BY rowid',
      room.id,
    )
    .map((member) => ({ ...member, name: formatLine(w, getName(member.id)) }));
}

const findRole = ({ db }: Pick<Engine, 'db'>, roomId: string, person: string): Role | undefined =>
  db.first<{ role: Role }>('SELECT role FROM members WHERE home = ? AND person = ?', roomId, person)
    ?.role;

/** After a room has ended, only its owner has access. */
const hasEndedFor = ({ clock }: Engine, { endsAt, ownerId }: Room, person: string): boolean =>
  endsAt !== null && endsAt <= clock.now() && person !== ownerId;

export const hasRoomAccess = (engine: Engine, room: Room, person: string): boolean =>
  !hasEndedFor(engine, room, person) && findRole(engine, room.id, person) !== undefined;

export const isAdmin = (w: Workspace, { id }: Pick<Room, 'id'>): boolean =>
  ['owner', 'admin'].includes(findRole(w, id, w.person) ?? '');

export interface RoomContext {
  room: Room;
  /** The workspace of the room, used by the person who makes the request. */
  workspace: Workspace;
}

/**
 * Throws "not found" if the person is not a member, so that the response does not reveal whether
 * the room exists.
 */
export function requireRoomAccess(w: Workspace, id: string): RoomContext {
  const room = requireRoom(w, id);
  if (!hasRoomAccess(w, room, w.person)) throw notFound('room');
  return { room, workspace: getRoomWorkspace(w, room) };
}

export function requireRoomAdmin({ workspace, room }: RoomContext): void {
  if (isAdmin(workspace, room)) return;
  throw new ApiError(403, 'not_room_admin', 'Only an admin of this room may do that.');
}

/** `condition` is an SQL condition for the room and the person's entry among its members. */
export const listRooms = (w: Workspace, condition = 'TRUE'): Room[] =>
  w.db
    .all<RoomRow>(
      `SELECT rooms.* FROM members JOIN rooms ON rooms.id = home
        JOIN threads ON threads.id = threadId
        WHERE person = ? AND ${condition} ORDER BY updatedAt DESC`,
      w.person,
    )
    .map(parseRoom)
    .filter((room) => !hasEndedFor(w, room, w.person));

/** SQL condition for `listRooms()`. */
export const IS_ADMIN = "members.role IN ('owner', 'admin')";

function notifyRoomListChanged(engine: Engine, person: string): void {
  publishInbox(workspaceOf(engine, person));
}

/**
 * For a new member, all earlier messages count as read. Returns false if the person is a member
 * already.
 */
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
  recordVisit(engine, id, person);
  publishRoomEvent(workspaceOf(engine, id), id, 'participant', { participantId: person });
  notifyRoomListChanged(engine, person);
  return true;
}

/** Also closes the person's event streams of the room. */
export function removeMember({ workspace, room }: RoomContext, person: string): void {
  if (person === room.ownerId) {
    throw new ApiError(409, 'owner_stays', 'The owner cannot be removed from the room.');
  }
  const sql = 'DELETE FROM members WHERE home = ? AND person = ?';
  if (workspace.db.run(sql, room.id, person) === 0) throw notFound('participant');
  publishRoomEvent(workspace, room.id, 'revoked', { participantId: person });
  notifyRoomListChanged(workspace, person);
  workspace.db.afterCommit(() => workspace.events.closeUnauthorized());
}
