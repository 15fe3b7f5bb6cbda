import type { Engine, Workspace } from '../context';
import { listBots } from '../homes/bots/bots';
import { type Invite, readInviteOf } from './invites';
import { SharingRefusal } from './refusals';

type GrantStatus = 'pending_confirm' | 'active' | 'paused' | 'revoked';
/** Who has set the status. */
export type Side = 'owner' | 'guest';

/** What one guest has taken of an invitation. */
export interface Grant {
  id: string;
  inviteId: string;
  guestId: string;
  /** The bot in the guest's own home. */
  botId: string;
  status: GrantStatus;
  setBy: Side;
  /** When the guest took it last: of several grants of one bot the newest holds. */
  takenAt: number;
  endsAt: number | null;
  /** What the guest has chosen among the lent models. */
  model?: string;
  /** Folders that the owner has opened one by one. */
  folders?: string[];
}

interface GrantRow extends Omit<Grant, 'model' | 'folders'> {
  record: string;
}

const grantColumns =
  'grants.id, inviteId, guestId, grants.botId, grants.status, setBy, takenAt, endsAt, grants.record';

const readGrant = ({ record, ...row }: GrantRow): Grant => ({ ...row, ...JSON.parse(record) });

/** The last grant of a bot, whether it still holds or not; nothing for a bot of the person's own. */
export function findGrantOf({ db, accountId }: Workspace, botId: string): Grant | undefined {
  const row = db.first<GrantRow>(
    `SELECT ${grantColumns} FROM grants WHERE botId = ? AND guestId = ?
      ORDER BY takenAt DESC, rowid DESC`,
    botId,
    accountId,
  );
  return row && readGrant(row);
}

export const grantsOfInvite = ({ db }: Pick<Engine, 'db'>, inviteId: string): Grant[] =>
  db
    .all<GrantRow>(
      `SELECT ${grantColumns} FROM grants WHERE inviteId = ? ORDER BY takenAt, rowid`,
      inviteId,
    )
    .map(readGrant);

export const grantsOfGuest = ({ db, accountId }: Workspace): Grant[] =>
  db
    .all<GrantRow>(
      `SELECT ${grantColumns} FROM grants WHERE guestId = ? ORDER BY takenAt DESC, rowid DESC`,
      accountId,
    )
    .map(readGrant);

/** The grants by which the bots of a person live now: of each bot the last one. */
export function currentGrants(w: Workspace): Grant[] {
  const bots = new Set(listBots(w).map(({ id }) => id));
  // The newest come first, and each bot is found once.
  return grantsOfGuest(w).filter(({ botId }) => bots.delete(botId));
}

export function readGrantOf({ db }: Pick<Engine, 'db'>, id: string): Grant {
  const row = db.first<GrantRow>(`SELECT ${grantColumns} FROM grants WHERE id = ?`, id);
  if (!row) throw new SharingRefusal('ERR_GRANT_NOT_FOUND');
  return readGrant(row);
}

/** A grant by which the person lends something. One that a backup speaks of may be of another engine. */
export function lookUpLent({ db, accountId }: Workspace, id: string): Grant | undefined {
  const row = db.first<GrantRow>(
    `SELECT ${grantColumns} FROM grants JOIN botInvites ON botInvites.id = inviteId
      WHERE grants.id = ? AND ownerId = ?`,
    id,
    accountId,
  );
  return row && readGrant(row);
}

/** A grant of which the person is one side, and which side that is. */
export function findGrant(w: Workspace, id: string): { grant: Grant; invite: Invite; side: Side } {
  const grant = readGrantOf(w, id);
  const invite = readInviteOf(w, grant.inviteId);
  if (invite.ownerId === w.accountId) return { grant, invite, side: 'owner' };
  if (grant.guestId === w.accountId) return { grant, invite, side: 'guest' };
  throw new SharingRefusal('ERR_GRANT_NOT_FOUND');
}

export function changeGrant(
  { db }: Pick<Engine, 'db'>,
  id: string,
  change: Partial<
    Pick<Grant, 'botId' | 'status' | 'setBy' | 'takenAt' | 'endsAt' | 'model' | 'folders'>
  >,
): void {
  const grant = { ...readGrantOf({ db }, id), ...change };
  const { botId, status, setBy, takenAt, endsAt, model, folders } = grant;
  db.run(
    `UPDATE grants SET botId = ?, status = ?, setBy = ?, takenAt = ?, endsAt = ?, record = ?
      WHERE id = ?`,
    botId,
    status,
    setBy,
    takenAt,
    endsAt,
    JSON.stringify({ model, folders }),
    id,
  );
}

/** Whether one side has ended it; no more time brings it back. */
export const isTakenBack = (
  { status }: Pick<Grant, 'status'>,
  invite: Pick<Invite, 'status'>,
): boolean => status === 'revoked' || invite.status === 'revoked';

/** What has ended an access: its time, or one of the two sides. */
export function endedBy(
  { status, setBy, endsAt }: Pick<Grant, 'status' | 'setBy' | 'endsAt'>,
  invite: Pick<Invite, 'status'>,
  now: number,
): Side | 'time' {
  if (status !== 'revoked' && endsAt !== null && endsAt <= now) return 'time';
  return setBy === 'owner' || invite.status === 'revoked' ? 'owner' : 'guest';
}

/** How the access stands at this moment, whatever its rows say one by one. */
export function stateOf(
  { status, endsAt }: Pick<Grant, 'status' | 'endsAt'>,
  invite: Pick<Invite, 'status'>,
  now: number,
): 'pending' | 'active' | 'paused' | 'ended' {
  const isOver = endsAt !== null && endsAt <= now;
  if (isTakenBack({ status }, invite) || isOver) return 'ended';
  if (status === 'pending_confirm') return 'pending';
  return invite.status === 'paused' || status === 'paused' ? 'paused' : 'active';
}
