import { isDeepStrictEqual } from 'node:util';
import type { Engine, Workspace } from '../context';
import type { CardRecord } from '../wire';
import { listBots } from '../workspaces/bots/bots';
import { type Invite, requireInvite } from './botInvites';
import { SharingError } from './sharingErrors';

type GrantStatus = 'pending_confirm' | 'active' | 'paused' | 'revoked';
export type Side = 'owner' | 'guest';

/** A file or folder of the owner. */
export interface OwnerPath {
  path: string;
  /** The server on which it lies, or null if it is on this computer. */
  serverId: string | null;
}

/** What an owner can allow a guest for good. */
export interface LastingYes {
  /** What the guest may read, with everything in it. */
  opened?: OwnerPath;
  /** A lent folder in which a guest whom the owner trusts may write, also programs. */
  codeFolder?: OwnerPath;
  /** The name of a lent program with which such a guest may change things. */
  program?: string;
}

/** What one guest has received through an invite. */
export interface Grant {
  id: string;
  inviteId: string;
  guestId: string;
  /** The bot in the guest's own workspace. */
  botId: string;
  status: GrantStatus;
  setBy: Side;
  /**
   * When the guest last accepted the invite. If a bot has several grants, the newest one applies.
   */
  takenAt: number;
  endsAt: number | null;
  /** The model that the guest has chosen among the lent ones. */
  model?: string;
  /**
   * Files and folders that the owner has opened at the guest's request, for reading. Earlier versions
   * stored only paths, which belong to the computer of the invite.
   */
  folders?: (string | OwnerPath)[];
  codeFolders?: OwnerPath[];
  programs?: string[];
  /** The owner had paused the access when the guest left, and has not resumed it since. */
  leftPaused?: boolean;
  /** When the owner paused or ended the access, unless they have resumed it since. */
  stoppedAt?: number | undefined;
}

/** What the owner has allowed for good ends with the access. */
export const NOTHING_ALLOWED = { folders: [], codeFolders: [], programs: [] };

/** What is stored as JSON. */
const readRecord = ({ model, folders, codeFolders, programs, leftPaused, stoppedAt }: Grant) => ({
  model,
  folders,
  codeFolders,
  programs,
  leftPaused,
  stoppedAt,
});

interface GrantRow extends Omit<Grant, keyof ReturnType<typeof readRecord>> {
  record: string;
}

const grantColumns =
  'grants.id, inviteId, guestId, grants.botId, grants.status, setBy, takenAt, endsAt, grants.record';

function readGrant({ record, ...row }: GrantRow): Grant {
  const stored: ReturnType<typeof readRecord> = JSON.parse(record);
  // Earlier versions left out the `serverId` of this computer.
  const codeFolders = stored.codeFolders?.map((one) => ({
    ...one,
    serverId: one.serverId ?? null,
  }));
  return { ...row, ...stored, codeFolders };
}

/**
 * Returns the grant by which the person got a bot from its owner, even if the grant has ended.
 * Undefined for the person's own bots.
 */
export function findGrantOfBot({ db, accountId }: Workspace, botId: string): Grant | undefined {
  const row = db.first<GrantRow>(
    `SELECT ${grantColumns} FROM grants WHERE botId = ? AND guestId = ?
      ORDER BY takenAt DESC, rowid DESC`,
    botId,
    accountId,
  );
  return row && readGrant(row);
}

export const listGrantsOfInvite = ({ db }: Pick<Engine, 'db'>, inviteId: string): Grant[] =>
  db
    .all<GrantRow>(
      `SELECT ${grantColumns} FROM grants WHERE inviteId = ? ORDER BY takenAt, rowid`,
      inviteId,
    )
    .map(readGrant);

export const listGrantsOfGuest = ({ db, accountId }: Workspace): Grant[] =>
  db
    .all<GrantRow>(
      `SELECT ${grantColumns} FROM grants WHERE guestId = ? ORDER BY takenAt DESC, rowid DESC`,
      accountId,
    )
    .map(readGrant);

/** The latest grant of each bot that the person has. */
export function listCurrentGrants(w: Workspace): Grant[] {
  const bots = new Set(listBots(w).map(({ id }) => id));
  // Grants are sorted from new to old. `delete` returns true only for the first grant of each
  // bot, which is its latest.
  return listGrantsOfGuest(w).filter(({ botId }) => bots.delete(botId));
}

export function requireGrant({ db }: Pick<Engine, 'db'>, id: string): Grant {
  const row = db.first<GrantRow>(`SELECT ${grantColumns} FROM grants WHERE id = ?`, id);
  if (!row) throw new SharingError('ERR_GRANT_NOT_FOUND');
  return readGrant(row);
}

/**
 * Returns a grant by which this person lends a bot. Ids from a backup may belong to another
 * engine.
 */
export function findLentGrant({ db, accountId }: Workspace, id: string): Grant | undefined {
  const row = db.first<GrantRow>(
    `SELECT ${grantColumns} FROM grants JOIN botInvites ON botInvites.id = inviteId
      WHERE grants.id = ? AND ownerId = ?`,
    id,
    accountId,
  );
  return row && readGrant(row);
}

/** Returns a grant in which the person is the owner or the guest, and which of the two. */
export function requireOwnGrant(
  w: Workspace,
  id: string,
): { grant: Grant; invite: Invite; side: Side } {
  const grant = requireGrant(w, id);
  const invite = requireInvite(w, grant.inviteId);
  if (invite.ownerId === w.accountId) return { grant, invite, side: 'owner' };
  if (grant.guestId === w.accountId) return { grant, invite, side: 'guest' };
  throw new SharingError('ERR_GRANT_NOT_FOUND');
}

export function changeGrant(
  { db }: Pick<Engine, 'db'>,
  id: string,
  change: Partial<Omit<Grant, 'id' | 'inviteId' | 'guestId'>>,
): void {
  const grant = { ...requireGrant({ db }, id), ...change };
  const { botId, status, setBy, takenAt, endsAt } = grant;
  db.run(
    `UPDATE grants SET botId = ?, status = ?, setBy = ?, takenAt = ?, endsAt = ?, record = ?
      WHERE id = ?`,
    botId,
    status,
    setBy,
    takenAt,
    endsAt,
    JSON.stringify(readRecord(grant)),
    id,
  );
}

/** Returns what a yes to a question of a guest allows for good, or null if it only allows this once. */
export function findLastingYes({ lastingYes, folder, serverId }: CardRecord): LastingYes | null {
  if (typeof folder !== 'string') return (lastingYes as LastingYes | undefined) ?? null;
  return { opened: { path: folder, serverId: serverId as string | null } };
}

const add = <Item>(list: Item[] = [], item?: Item): Item[] =>
  item === undefined || list.some((one) => isDeepStrictEqual(one, item)) ? list : [...list, item];

/** Remembers what the owner has allowed a guest for good. */
export function allowForGood(
  w: Pick<Engine, 'db'>,
  id: string,
  { opened, codeFolder, program }: LastingYes,
): void {
  const { folders, codeFolders, programs } = requireGrant(w, id);
  changeGrant(w, id, {
    folders: add(folders, opened),
    codeFolders: add(codeFolders, codeFolder),
    programs: add(programs, program),
  });
}

/** Returns whether one side has ended the access for good. More time does not restore it. */
export const isRevoked = (
  { status }: Pick<Grant, 'status'>,
  invite: Pick<Invite, 'status'>,
): boolean => status === 'revoked' || invite.status === 'revoked';

export function getEndReason(
  { status, setBy, endsAt }: Pick<Grant, 'status' | 'setBy' | 'endsAt'>,
  invite: Pick<Invite, 'status'>,
  now: number,
): Side | 'time' {
  if (status !== 'revoked' && endsAt !== null && endsAt <= now) return 'time';
  return setBy === 'owner' || invite.status === 'revoked' ? 'owner' : 'guest';
}

export function getGrantState(
  { status, endsAt }: Pick<Grant, 'status' | 'endsAt'>,
  invite: Pick<Invite, 'status'>,
  now: number,
): 'pending' | 'active' | 'paused' | 'ended' {
  const isOver = endsAt !== null && endsAt <= now;
  if (isRevoked({ status }, invite) || isOver) return 'ended';
  if (status === 'pending_confirm') return 'pending';
  return invite.status === 'paused' || status === 'paused' ? 'paused' : 'active';
}
