import { randomBytes } from 'node:crypto';
import { newCode, newId, plainCode } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { isShut } from '../people/invitations';
import { keepOwnName, ownNameOf } from '../people/names';
import { listVisitors } from '../people/visits';
import { readAllowance } from '../reach/starter/allowance';
import { needPrices, withLabels } from './lentModel';
import { SharingRefusal } from './refusals';
import type { Terms } from './terms';

export type InviteStatus = 'active' | 'paused' | 'revoked';

/** What an owner has lent by one link. */
export interface Invite {
  id: string;
  ownerId: string;
  /** The bot at its owner's. */
  botId: string;
  token: string;
  code: string;
  status: InviteStatus;
  createdAt: number;
  /** Until when somebody can join. */
  expiresAt: number | null;
  terms: Terms;
}

type InviteRow = Omit<Invite, 'terms'> & { record: string };

const readInvite = ({ record, ...row }: InviteRow): Invite => ({
  ...row,
  terms: JSON.parse(record),
});

const DAY = 24 * 3600_000;

/** TLV-XXXX-XX. */
const newInviteCode = (): string => `TLV-${newCode(2).slice(0, 7)}`;

export function createInvite(w: Workspace, botId: string, wanted: Terms): Invite {
  const { settings } = findBot(w, botId);
  // What was lent is not lent on.
  if (w.db.first('SELECT 1 FROM grants WHERE botId = ? AND guestId = ?', botId, w.accountId)) {
    throw new SharingRefusal('ERR_NOT_YOUR_BOT');
  }
  if (!wanted.lent && !readAllowance(w)) throw new SharingRefusal('ERR_POOL_UNAVAILABLE');
  const needsTelegram = w.settings.isTest ? wanted.needsTelegram : undefined;
  needPrices(w, wanted);
  const lent = wanted.lent && withLabels(w, wanted.lent);
  if (wanted.sponsorName) keepOwnName(w, w.accountId, wanted.sponsorName);
  const sponsorName = ownNameOf(w, w.accountId);
  const terms = {
    ...wanted,
    lent,
    needsTelegram,
    sponsorName,
    name: wanted.name || settings.name,
  };
  const [id, now] = [newId(), w.clock.now()];
  w.db.run(
    `INSERT INTO botInvites (id, ownerId, botId, token, code, status, createdAt, expiresAt, record)
      VALUES (?, ?, ?, ?, ?, 'active', ?, ?, ?)`,
    id,
    w.accountId,
    botId,
    randomBytes(18).toString('base64url'),
    newInviteCode(),
    now,
    terms.days === null ? null : now + terms.days * DAY,
    JSON.stringify(terms),
  );
  return findInvite(w, id);
}

/** Whoever has kept a trial chat has nothing of the owner's, until the owner agrees to more. */
const lendsNothing = ({ terms: { cap } }: Invite): boolean =>
  cap.unit === 'tokens' && cap.amount === 0;

export const listInvites = (w: Workspace): Invite[] =>
  w.db
    .all<InviteRow>(
      `SELECT * FROM botInvites WHERE ownerId = ? AND record ->> '$.within' IS NULL
        ORDER BY createdAt DESC, rowid DESC`,
      w.accountId,
    )
    .map(readInvite)
    .filter((invite) => !lendsNothing(invite));

/** An invitation of this owner. */
export function findInvite(w: Workspace, id: string): Invite {
  const sql = 'SELECT * FROM botInvites WHERE id = ? AND ownerId = ?';
  const row = w.db.first<InviteRow>(sql, id, w.accountId);
  if (!row) throw new SharingRefusal('ERR_INVITE_NOT_FOUND');
  return readInvite(row);
}

export function readInviteOf(engine: Pick<Engine, 'db'>, id: string): Invite {
  const row = engine.db.first<InviteRow>('SELECT * FROM botInvites WHERE id = ?', id);
  if (!row) throw new SharingRefusal('ERR_INVITE_NOT_FOUND');
  return readInvite(row);
}

/** A code as it was given out, however it was dictated; anything else as it is. */
function asGiven(words: string): string {
  const [, four, two] = /^TLV(\w{4})(\w{2})$/.exec(plainCode(words)) ?? [];
  return four ? `TLV-${four}-${two}` : words.trim();
}

/** By its code or by the token of its link, whoever asks. */
export function lookUpInvite({ db }: Pick<Engine, 'db'>, words: string): Invite {
  const code = asGiven(words);
  if (!/^[\w-]{4,200}$/.test(code)) throw new SharingRefusal('ERR_INVALID_CODE');
  const sql = 'SELECT * FROM botInvites WHERE token = ? OR code = ?';
  const row = db.first<InviteRow>(sql, words.trim(), code);
  if (!row) throw new SharingRefusal('ERR_INVITE_NOT_FOUND');
  return readInvite(row);
}

export function changeInvite(
  w: Workspace,
  { id }: Invite,
  { status, terms }: { status?: InviteStatus; terms?: Terms },
): void {
  w.db.run(
    'UPDATE botInvites SET status = IFNULL(?, status), record = IFNULL(?, record) WHERE id = ?',
    status ?? null,
    terms ? JSON.stringify(terms) : null,
    id,
  );
}

/** Ends all that was lent or shown of a bot which its owner deletes. */
export function withdrawInvites({ db, accountId }: Workspace, botId: string): void {
  const sql = "UPDATE botInvites SET status = 'revoked' WHERE botId = ? AND ownerId = ?";
  db.run(sql, botId, accountId);
  db.run('DELETE FROM listings WHERE botId = ? AND ownerId = ?', botId, accountId);
}

/** How many people have joined, also those who have left since. */
const countSeats = ({ db }: Pick<Engine, 'db'>, { id }: Invite): number =>
  db.first<{ count: number }>('SELECT COUNT(*) AS count FROM grants WHERE inviteId = ?', id)
    ?.count ?? 0;

/** Whether somebody who came by it was put out, by whoever lends the bot or of this Tolva. They could come
 * back under another name, so it lets nobody new in. */
export const isShutToNew = ({ db }: Pick<Engine, 'db'>, { id }: Invite): boolean =>
  db.first(
    "SELECT 1 FROM grants WHERE inviteId = ? AND status = 'revoked' AND setBy = 'owner'",
    id,
  ) !== undefined || listVisitors({ db }, [id]).some((person) => isShut({ db }, person));

/** Refuses whoever comes with an invitation that lets nobody in any more. */
export function needOpen(engine: Pick<Engine, 'db' | 'clock'>, invite: Invite): void {
  const { status, expiresAt, terms, ownerId } = invite;
  if (status === 'revoked' || isShut(engine, ownerId) || isShutToNew(engine, invite)) {
    throw new SharingRefusal('ERR_INVITE_REVOKED');
  }
  if (expiresAt !== null && expiresAt <= engine.clock.now()) {
    throw new SharingRefusal('ERR_INVITE_EXPIRED');
  }
  if (status === 'paused') throw new SharingRefusal('ERR_INVITE_PAUSED');
  if (countSeats(engine, invite) >= terms.seats) throw new SharingRefusal('ERR_INVITE_EXHAUSTED');
}

/** What the reader of a link learns before they sign in: the names that its owner has given. */
export function describeLink(engine: Pick<Engine, 'db' | 'clock'>, words: string) {
  const invite = lookUpInvite(engine, words);
  needOpen(engine, invite);
  const { token, terms } = invite;
  return words === token ? { title: terms.name, host: terms.sponsorName ?? null } : undefined;
}
