import { randomBytes } from 'node:crypto';
import { maskEmail } from '../../src/engine/session';
import { notFound } from '../base/http/apiError';
import { newId } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { blockedSince, isBlocked } from '../people/accountInvites';
import { emailOf } from '../people/authenticator';
import { displayNameOf } from '../people/displayNames';
import { hasVisited, listVisitors, recordVisit } from '../people/visits';
import { SharingError } from '../sharing/sharingErrors';
import { publishRoomEvent, type Room, requireRoom } from '../workspaces/rooms';
import { addMember, getPersonName, hasRoomAccess, type RoomContext } from './roomMembers';

const DAY = 24 * 3600_000;
const ttlMs = { '24h': DAY, '7d': 7 * DAY, '30d': 30 * DAY };
export type InviteTtl = keyof typeof ttlMs;
export const inviteTtls = Object.keys(ttlMs) as InviteTtl[];

interface RoomInvite {
  id: string;
  roomId: string;
  token: string;
  ttl: InviteTtl;
  expiresAt: number;
  uses: number;
  revokedAt: number | null;
  /** Set if the invite is for one person. */
  email: string | null;
}

const withUrl = ({ roomId: _, token, ...invite }: RoomInvite, origin: string) => ({
  ...invite,
  url: `${origin}/g/${token}`,
});

export function createInvite(
  { workspace, room }: RoomContext,
  ttl: InviteTtl,
  origin: string,
  email: string | null = null,
) {
  const id = newId();
  workspace.db.run(
    'INSERT INTO roomInvites (id, roomId, token, ttl, expiresAt, email) VALUES (?, ?, ?, ?, ?, ?)',
    id,
    room.id,
    randomBytes(18).toString('base64url'),
    ttl,
    workspace.clock.now() + ttlMs[ttl],
    email,
  );
  publishRoomEvent(workspace, room.id, 'participant');
  const [invite] = workspace.db.all<RoomInvite>('SELECT * FROM roomInvites WHERE id = ?', id);
  return withUrl(invite as RoomInvite, origin);
}

/** Newest first. Used e-mail invites are left out, because their recipients are members now. */
export const listRoomInvites = (w: Workspace, { id }: Room, origin: string) =>
  w.db
    .all<RoomInvite>(
      `SELECT * FROM roomInvites WHERE roomId = ? AND (email IS NULL OR uses = 0)
        ORDER BY rowid DESC`,
      id,
    )
    .map((invite) => {
      const blockedNames = listBlockedPeople(w, invite).map((person) => getPersonName(w, person));
      return { ...withUrl(invite, origin), shutFor: blockedNames };
    });

export function revokeInvite({ workspace, room }: RoomContext, id: string): void {
  const sql = 'UPDATE roomInvites SET revokedAt = IFNULL(revokedAt, ?) WHERE id = ? AND roomId = ?';
  if (workspace.db.run(sql, workspace.clock.now(), id, room.id) === 0) throw notFound('invite');
  publishRoomEvent(workspace, room.id, 'participant');
}

function requireInvite({ db }: Pick<Engine, 'db'>, token: string): RoomInvite {
  const invite = db.first<RoomInvite>('SELECT * FROM roomInvites WHERE token = ?', token);
  if (!invite) throw new SharingError('ERR_INVITE_NOT_FOUND');
  return invite;
}

/** Throws if the invite no longer lets people in. `person` is the visitor, if known. */
export function requireOpenRoomInvite(
  engine: Pick<Engine, 'db' | 'clock'>,
  token: string,
  person?: string,
): RoomInvite {
  const invite = requireInvite(engine, token);
  const { endsAt, ownerId } = requireRoom(engine, invite.roomId);
  const now = engine.clock.now();
  if (invite.revokedAt !== null || isBlocked(engine, ownerId)) {
    throw new SharingError('ERR_INVITE_REVOKED');
  }
  if (Math.min(invite.expiresAt, endsAt ?? Number.POSITIVE_INFINITY) <= now) {
    throw new SharingError('ERR_INVITE_EXPIRED');
  }
  if (invite.email && invite.uses > 0) throw new SharingError('ERR_INVITE_EXHAUSTED');
  const isNew = person === undefined || !hasVisited(engine, invite.roomId, person);
  if (isNew && listBlockedPeople(engine, invite).length > 0) {
    throw new SharingError('ERR_INVITE_REVOKED');
  }
  return invite;
}

/**
 * Throws if the invite was sent to another address. The owner of this computer has no address and
 * may use every invite.
 */
export function requireRecipient({ email }: RoomInvite, address: string | null): void {
  if (email === null || address === null || email === address) return;
  throw new SharingError('ERR_INVITE_PERSONAL', { address: maskEmail(email) ?? '' });
}

/** What people see before they join. `person` is undefined before the sign-in. */
export function describeRoomInvite(engine: Engine, token: string, person?: string) {
  const { roomId, email } = requireOpenRoomInvite(engine, token, person);
  const { settings, ownerId } = requireRoom(engine, roomId);
  return {
    title: settings.title,
    host: displayNameOf(engine, ownerId) ?? null,
    ...(email && { address: maskEmail(email) }),
  };
}

export function blockInvitesFor({ db }: Pick<Engine, 'db'>, { id }: Room, person: string): void {
  db.run(
    `INSERT OR IGNORE INTO roomRemovals (person, lastInvite)
      SELECT ?, id FROM roomInvites WHERE roomId = ? ORDER BY rowid DESC LIMIT 1`,
    person,
    id,
  );
}

/** Returns false if the person was never removed. */
export const unblockInvitesFor = (
  { db }: Pick<Engine, 'db'>,
  { id }: Room,
  person: string,
): boolean =>
  db.run(
    `DELETE FROM roomRemovals WHERE person = ?
      AND lastInvite IN (SELECT id FROM roomInvites WHERE roomId = ?)`,
    person,
    id,
  ) > 0;

export const listRemovedPeople = ({ db }: Pick<Engine, 'db'>, { id }: Room): string[] =>
  db
    .all<{ person: string }>(
      `SELECT DISTINCT person FROM roomRemovals JOIN roomInvites ON id = lastInvite
        WHERE roomId = ?1 AND person NOT IN (SELECT person FROM members WHERE home = ?1)`,
      id,
    )
    .map(({ person }) => person);

/**
 * Lists people who were removed from the room or from this engine while the invite existed. They
 * could come back under another name, so the invite lets no new people in. An e-mail invite is
 * affected only by its own recipient.
 */
function listBlockedPeople({ db }: Pick<Engine, 'db'>, invite: RoomInvite): string[] {
  const removedFromRoom = db
    .all<{ person: string }>(
      `SELECT DISTINCT person FROM roomRemovals JOIN roomInvites AS last ON last.id = lastInvite
        JOIN roomInvites AS own ON own.roomId = last.roomId AND own.rowid <= last.rowid
        WHERE own.id = ? AND person NOT IN (SELECT person FROM members WHERE home = own.roomId)`,
      invite.id,
    )
    .map(({ person }) => person);
  const createdAt = invite.expiresAt - ttlMs[invite.ttl];
  const removedFromEngine = listVisitors({ db }, [invite.id, invite.roomId]).filter(
    (person) => (blockedSince({ db }, person) ?? 0) >= createdAt,
  );
  const isForPerson = (person: string) =>
    invite.email === null ||
    hasVisited({ db }, invite.id, person) ||
    db.first('SELECT 1 FROM accounts WHERE id = ? AND email = ?', person, invite.email);
  return [...new Set([...removedFromRoom, ...removedFromEngine])].filter(isForPerson);
}

const isInviteBlockedFor = ({ db, person }: Workspace, inviteId: string): boolean =>
  db.first(
    `SELECT 1 FROM roomRemovals JOIN roomInvites AS last ON last.id = lastInvite
      JOIN roomInvites AS own ON own.roomId = last.roomId AND own.rowid <= last.rowid
      WHERE person = ? AND own.id = ?`,
    person,
    inviteId,
  ) !== undefined;

/** Returns the room if the user is a member. They may enter by any of its links, also an old one. */
export function findRoomOfMember(w: Workspace, token: string): Room | undefined {
  const room = requireRoom(w, requireInvite(w, token).roomId);
  return hasRoomAccess(w, room, w.person) ? room : undefined;
}

/** Throws if the user may not join with this invite. */
export function requireInviteForPerson(w: Workspace, token: string): RoomInvite {
  const invite = requireInvite(w, token);
  if (isInviteBlockedFor(w, invite.id)) throw new SharingError('ERR_ACCESS_REMOVED');
  requireRecipient(requireOpenRoomInvite(w, token, w.person), emailOf(w, w.person));
  return invite;
}

/** Existing members keep their role. */
export function joinRoom(w: Workspace, token: string): Room {
  return w.db.transaction(() => {
    const joined = findRoomOfMember(w, token);
    if (joined) return joined;
    const { id, roomId } = requireInviteForPerson(w, token);
    const room = requireRoom(w, roomId);
    recordVisit(w, id, w.person);
    addMember(w, room, w.person);
    w.db.run('UPDATE roomInvites SET uses = uses + 1 WHERE id = ?', id);
    return room;
  });
}
