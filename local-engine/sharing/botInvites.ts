import { randomBytes } from 'node:crypto';
import { collapseText } from '../../src/engine/migration/text';
import { newCode, newId, normalizeCode } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { findThreadServer } from '../integrations/computers/workPlace';
import { readAllowance } from '../integrations/starter/allowance';
import { isBlocked } from '../people/accountInvites';
import { readChosenName, saveChosenName } from '../people/displayNames';
import { listVisitors } from '../people/visits';
import { requireBot } from '../workspaces/bots/bots';
import { addAppSetups, getServerId } from './computerTerms';
import { addModelLabels, requireKnownPrices } from './lentModel';
import { SharingError } from './sharingErrors';
import type { Terms } from './terms';

export type InviteStatus = 'active' | 'paused' | 'revoked';

/** What an owner lends by one link. */
export interface Invite {
  id: string;
  ownerId: string;
  /** The bot in the owner's workspace. */
  botId: string;
  token: string;
  code: string;
  status: InviteStatus;
  createdAt: number;
  /** After this time no new guests can join. */
  expiresAt: number | null;
  terms: Terms;
}

type InviteRow = Omit<Invite, 'terms'> & { record: string };

const parseInvite = ({ record, ...row }: InviteRow): Invite => ({
  ...row,
  terms: JSON.parse(record),
});

const DAY = 24 * 3600_000;

/** The format is TLV-XXXX-XX. */
const newInviteCode = (): string => `TLV-${newCode(2).slice(0, 7)}`;

export function createInvite(w: Workspace, botId: string, input: Terms): Invite {
  const { settings, threadId } = requireBot(w, botId);
  // Guests cannot lend a bot that was lent to them.
  if (w.db.first('SELECT 1 FROM grants WHERE botId = ? AND guestId = ?', botId, w.accountId)) {
    throw new SharingError('ERR_NOT_YOUR_BOT');
  }
  if (!input.lent && !readAllowance(w)) throw new SharingError('ERR_POOL_UNAVAILABLE');
  const needsTelegram = w.settings.isTest ? input.needsTelegram : undefined;
  requireKnownPrices(w, input);
  const lent = input.lent && addModelLabels(w, input.lent);
  if (input.sponsorName) saveChosenName(w, w.accountId, input.sponsorName);
  const sponsorName = readChosenName(w, w.accountId);
  const serverId = getServerId(findThreadServer(w, threadId));
  const terms = {
    ...input,
    lent,
    computer: input.computer && addAppSetups(w, { ...input.computer, serverId }),
    needsTelegram,
    sponsorName,
    name: collapseText(input.name) || settings.name,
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
  return requireOwnInvite(w, id);
}

/**
 * Whether the invite allows no use of the owner's model. This is the case for a guest who kept a
 * bot after a demo, until the owner grants a budget. The owner's list does not contain such
 * invites.
 */
export const hasNoBudget = ({ terms: { cap } }: Invite): boolean =>
  cap.unit === 'tokens' && cap.amount === 0;

export const listBotInvites = (w: Workspace): Invite[] =>
  w.db
    .all<InviteRow>(
      `SELECT * FROM botInvites WHERE ownerId = ? AND record ->> '$.within' IS NULL
        ORDER BY createdAt DESC, rowid DESC`,
      w.accountId,
    )
    .map(parseInvite)
    .filter((invite) => !hasNoBudget(invite));

export function requireOwnInvite(w: Workspace, id: string): Invite {
  const sql = 'SELECT * FROM botInvites WHERE id = ? AND ownerId = ?';
  const row = w.db.first<InviteRow>(sql, id, w.accountId);
  if (!row) throw new SharingError('ERR_INVITE_NOT_FOUND');
  return parseInvite(row);
}

export function requireInvite(engine: Pick<Engine, 'db'>, id: string): Invite {
  const row = engine.db.first<InviteRow>('SELECT * FROM botInvites WHERE id = ?', id);
  if (!row) throw new SharingError('ERR_INVITE_NOT_FOUND');
  return parseInvite(row);
}

/**
 * Restores the format of a code that was typed without hyphens or in lower case. Other texts stay
 * as they are.
 */
function normalizeInviteCode(codeOrToken: string): string {
  const [, four, two] = /^TLV(\w{4})(\w{2})$/.exec(normalizeCode(codeOrToken)) ?? [];
  return four ? `TLV-${four}-${two}` : codeOrToken.trim();
}

/** Accepts a code or the token of a link. */
export function requireInviteByCode({ db }: Pick<Engine, 'db'>, codeOrToken: string): Invite {
  const code = normalizeInviteCode(codeOrToken);
  if (!/^[\w-]{4,200}$/.test(code)) throw new SharingError('ERR_INVALID_CODE');
  const sql = 'SELECT * FROM botInvites WHERE token = ? OR code = ?';
  const row = db.first<InviteRow>(sql, codeOrToken.trim(), code);
  if (!row) throw new SharingError('ERR_INVITE_NOT_FOUND');
  return parseInvite(row);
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

/** Counts all guests who have ever joined, including those who have left since. */
const countSeats = ({ db }: Pick<Engine, 'db'>, { id }: Invite): number =>
  db.first<{ count: number }>('SELECT COUNT(*) AS count FROM grants WHERE inviteId = ?', id)
    ?.count ?? 0;

/**
 * Returns whether a guest of this invite was removed by the owner or from this engine. They could
 * come back under another name, so the invite lets no new people in.
 */
export const isClosedToNewGuests = ({ db }: Pick<Engine, 'db'>, { id }: Invite): boolean =>
  db.first(
    "SELECT 1 FROM grants WHERE inviteId = ? AND status = 'revoked' AND setBy = 'owner'",
    id,
  ) !== undefined || listVisitors({ db }, [id]).some((person) => isBlocked({ db }, person));

export function requireOpenInvite(engine: Pick<Engine, 'db' | 'clock'>, invite: Invite): void {
  const { status, expiresAt, terms, ownerId } = invite;
  if (status === 'revoked' || isBlocked(engine, ownerId) || isClosedToNewGuests(engine, invite)) {
    throw new SharingError('ERR_INVITE_REVOKED');
  }
  if (expiresAt !== null && expiresAt <= engine.clock.now()) {
    throw new SharingError('ERR_INVITE_EXPIRED');
  }
  if (status === 'paused') throw new SharingError('ERR_INVITE_PAUSED');
  if (countSeats(engine, invite) >= terms.seats) throw new SharingError('ERR_INVITE_EXHAUSTED');
}

/**
 * What visitors with a link see before they sign in: the names that the owner has given. A short
 * code reveals nothing, because it can be guessed.
 */
export function describeInviteLink(engine: Pick<Engine, 'db' | 'clock'>, codeOrToken: string) {
  const invite = requireInviteByCode(engine, codeOrToken);
  requireOpenInvite(engine, invite);
  const { token, terms } = invite;
  return codeOrToken === token ? { title: terms.name, host: terms.sponsorName ?? null } : undefined;
}
