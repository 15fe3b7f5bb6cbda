import { randomBytes } from 'node:crypto';
import { notFound } from '../base/http/refusal';
import { newId } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { findRoom, type Room, tellRoom } from '../homes/rooms';
import { isShut, shutSince } from '../people/invitations';
import { knownNameOf } from '../people/names';
import { hasVisited, listVisitors, noteVisit } from '../people/visits';
import { SharingRefusal } from '../sharing/refusals';
import { addMember, isIn, nameOfPerson, type Place } from './people';

const DAY = 24 * 3600_000;
const lifetimes = { '24h': DAY, '7d': 7 * DAY, '30d': 30 * DAY };
export type Ttl = keyof typeof lifetimes;
export const ttls = Object.keys(lifetimes) as Ttl[];

interface RoomInvite {
  id: string;
  roomId: string;
  token: string;
  ttl: Ttl;
  expiresAt: number;
  uses: number;
  revokedAt: number | null;
  /** To whom it was sent, if it is for one person. */
  email: string | null;
}

const describe = ({ roomId: _, token, ...invite }: RoomInvite, origin: string) => ({
  ...invite,
  url: `${origin}/g/${token}`,
});

export function createInvite(
  { home, room }: Place,
  ttl: Ttl,
  origin: string,
  email: string | null = null,
) {
  const id = newId();
  home.db.run(
    'INSERT INTO roomInvites (id, roomId, token, ttl, expiresAt, email) VALUES (?, ?, ?, ?, ?, ?)',
    id,
    room.id,
    randomBytes(18).toString('base64url'),
    ttl,
    home.clock.now() + lifetimes[ttl],
    email,
  );
  tellRoom(home, room.id, 'participant');
  const [invite] = home.db.all<RoomInvite>('SELECT * FROM roomInvites WHERE id = ?', id);
  return describe(invite as RoomInvite, origin);
}

/** The newest first. Whoever has come by a letter stands among the people. */
export const listInvites = (w: Workspace, { id }: Room, origin: string) =>
  w.db
    .all<RoomInvite>(
      `SELECT * FROM roomInvites WHERE roomId = ? AND (email IS NULL OR uses = 0)
        ORDER BY rowid DESC`,
      id,
    )
    .map((invite) => {
      const shutFor = listShutOut(w, invite).map((person) => nameOfPerson(w, person));
      return { ...describe(invite, origin), shutFor };
    });

export function revokeInvite({ home, room }: Place, id: string): void {
  const sql = 'UPDATE roomInvites SET revokedAt = IFNULL(revokedAt, ?) WHERE id = ? AND roomId = ?';
  if (home.db.run(sql, home.clock.now(), id, room.id) === 0) throw notFound('invite');
  tellRoom(home, room.id, 'participant');
}

function findInvite({ db }: Pick<Engine, 'db'>, token: string): RoomInvite {
  const invite = db.first<RoomInvite>('SELECT * FROM roomInvites WHERE token = ?', token);
  if (!invite) throw new SharingRefusal('ERR_INVITE_NOT_FOUND');
  return invite;
}

/** The link, as long as it lets people in. `person`: who comes, if they are known. */
export function openInvite(
  engine: Pick<Engine, 'db' | 'clock'>,
  token: string,
  person?: string,
): RoomInvite {
  const invite = findInvite(engine, token);
  const { endsAt, ownerId } = findRoom(engine, invite.roomId);
  const now = engine.clock.now();
  if (invite.revokedAt !== null || isShut(engine, ownerId)) {
    throw new SharingRefusal('ERR_INVITE_REVOKED');
  }
  if (Math.min(invite.expiresAt, endsAt ?? Number.POSITIVE_INFINITY) <= now) {
    throw new SharingRefusal('ERR_INVITE_EXPIRED');
  }
  if (invite.email && invite.uses > 0) throw new SharingRefusal('ERR_INVITE_EXHAUSTED');
  const isNew = person === undefined || !hasVisited(engine, invite.roomId, person);
  if (isNew && listShutOut(engine, invite).length > 0) {
    throw new SharingRefusal('ERR_INVITE_REVOKED');
  }
  return invite;
}

/** What its reader learns before they sign in. */
export function describeInvitation(engine: Engine, token: string) {
  const { settings, ownerId } = findRoom(engine, openInvite(engine, token).roomId);
  return { title: settings.title, host: knownNameOf(engine, ownerId) ?? null };
}

/** None of the links that a room has now lets this person in again. */
export function shutLinksFor({ db }: Pick<Engine, 'db'>, { id }: Room, person: string): void {
  db.run(
    `INSERT OR IGNORE INTO roomRemovals (person, lastInvite)
      SELECT ?, id FROM roomInvites WHERE roomId = ? ORDER BY rowid DESC LIMIT 1`,
    person,
    id,
  );
}

/** Takes that back; false for somebody who was never put out. */
export const openLinksFor = ({ db }: Pick<Engine, 'db'>, { id }: Room, person: string): boolean =>
  db.run(
    `DELETE FROM roomRemovals WHERE person = ?
      AND lastInvite IN (SELECT id FROM roomInvites WHERE roomId = ?)`,
    person,
    id,
  ) > 0;

/** Who was put out of a room and is still out. */
export const listPutOut = ({ db }: Pick<Engine, 'db'>, { id }: Room): string[] =>
  db
    .all<{ person: string }>(
      `SELECT DISTINCT person FROM roomRemovals JOIN roomInvites ON id = lastInvite
        WHERE roomId = ?1 AND person NOT IN (SELECT person FROM members WHERE home = ?1)`,
      id,
    )
    .map(({ person }) => person);

/** Who was put out of the room or of this Tolva, and could come back by this link under another name: so
 * it lets nobody new in. A letter to somebody else is none of theirs. */
function listShutOut({ db }: Pick<Engine, 'db'>, invite: RoomInvite): string[] {
  const ofRoom = db
    .all<{ person: string }>(
      `SELECT DISTINCT person FROM roomRemovals JOIN roomInvites AS last ON last.id = lastInvite
        JOIN roomInvites AS own ON own.roomId = last.roomId AND own.rowid <= last.rowid
        WHERE own.id = ? AND person NOT IN (SELECT person FROM members WHERE home = own.roomId)`,
      invite.id,
    )
    .map(({ person }) => person);
  const madeAt = invite.expiresAt - lifetimes[invite.ttl];
  const ofTolva = listVisitors({ db }, [invite.id, invite.roomId]).filter(
    (person) => (shutSince({ db }, person) ?? 0) >= madeAt,
  );
  const isTheirs = (person: string) =>
    invite.email === null ||
    hasVisited({ db }, invite.id, person) ||
    db.first('SELECT 1 FROM accounts WHERE id = ? AND email = ?', person, invite.email);
  return [...new Set([...ofRoom, ...ofTolva])].filter(isTheirs);
}

const isShutFor = ({ db, person }: Workspace, inviteId: string): boolean =>
  db.first(
    `SELECT 1 FROM roomRemovals JOIN roomInvites AS last ON last.id = lastInvite
      JOIN roomInvites AS own ON own.roomId = last.roomId AND own.rowid <= last.rowid
      WHERE person = ? AND own.id = ?`,
    person,
    inviteId,
  ) !== undefined;

/** Lets a person into the room of a link; whoever is in already stays as they are. */
export function joinRoom(w: Workspace, token: string): Room {
  return w.db.transaction(() => {
    const { id, roomId } = findInvite(w, token);
    const room = findRoom(w, roomId);
    if (isIn(w, room, w.person)) return room;
    if (isShutFor(w, id)) throw new SharingRefusal('ERR_ACCESS_REMOVED');
    openInvite(w, token, w.person);
    noteVisit(w, id, w.person);
    addMember(w, room, w.person);
    w.db.run('UPDATE roomInvites SET uses = uses + 1 WHERE id = ?', id);
    return room;
  });
}
