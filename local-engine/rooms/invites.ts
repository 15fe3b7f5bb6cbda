import { randomBytes } from 'node:crypto';
import { notFound } from '../base/http/refusal';
import { newId } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { SharingRefusal } from '../sharing/refusals';
import { addMember, isIn, type Place } from './people';
import { findRoom, type Room } from './rooms';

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
}

const describe = ({ roomId: _, token, ...invite }: RoomInvite, origin: string) => ({
  ...invite,
  url: `${origin}/g/${token}`,
});

export function createInvite({ home, room }: Place, ttl: Ttl, origin: string) {
  const id = newId();
  home.db.run(
    'INSERT INTO roomInvites (id, roomId, token, ttl, expiresAt) VALUES (?, ?, ?, ?, ?)',
    id,
    room.id,
    randomBytes(18).toString('base64url'),
    ttl,
    home.clock.now() + lifetimes[ttl],
  );
  const [invite] = home.db.all<RoomInvite>('SELECT * FROM roomInvites WHERE id = ?', id);
  return describe(invite as RoomInvite, origin);
}

/** The newest first. */
export const listInvites = ({ db }: Workspace, { id }: Room, origin: string) =>
  db
    .all<RoomInvite>('SELECT * FROM roomInvites WHERE roomId = ? ORDER BY rowid DESC', id)
    .map((invite) => describe(invite, origin));

export function revokeInvite({ home, room }: Place, id: string): void {
  const sql = 'UPDATE roomInvites SET revokedAt = IFNULL(revokedAt, ?) WHERE id = ? AND roomId = ?';
  if (home.db.run(sql, home.clock.now(), id, room.id) === 0) throw notFound('invite');
}

/** The room into which a link leads at this moment. */
export function openInvite(engine: Pick<Engine, 'db' | 'clock'>, token: string): RoomInvite {
  const sql = 'SELECT * FROM roomInvites WHERE token = ?';
  const invite = engine.db.first<RoomInvite>(sql, token);
  if (!invite) throw new SharingRefusal('ERR_INVITE_NOT_FOUND');
  const { endsAt } = findRoom(engine, invite.roomId);
  const now = engine.clock.now();
  if (invite.revokedAt !== null) throw new SharingRefusal('ERR_INVITE_REVOKED');
  if (Math.min(invite.expiresAt, endsAt ?? Number.POSITIVE_INFINITY) <= now) {
    throw new SharingRefusal('ERR_INVITE_EXPIRED');
  }
  return invite;
}

/** Lets a person into the room of a link; whoever is in already stays as they are. */
export function joinRoom(w: Workspace, token: string): Room {
  return w.db.transaction(() => {
    const { id, roomId } = openInvite(w, token);
    const room = findRoom(w, roomId);
    if (isIn(w, room, w.person)) return room;
    addMember(w, room, w.person);
    w.db.run('UPDATE roomInvites SET uses = uses + 1 WHERE id = ?', id);
    return room;
  });
}
