import { ApiError, notFound } from '../base/http/apiError';
import { hashOf, newCode, normalizeCode } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { requireConfirmedDevice } from './confirmedDevices';
import { type Caller, type OpenedSession, openSession } from './sessions';
import type { TelegramUser } from './telegramLaunch';

/** A Telegram user who waits for the owner of an account to link them. */
interface Ticket {
  user: TelegramUser;
  expiresAt: number;
  /** The account that accepted the link. It may repeat the request if the response was lost. */
  accountId?: string;
}

const LIFETIME = 10 * 60_000;
/** The waiting users, by the hash of their link code. */
const tickets = new Map<string, Ticket>();

export function startTelegramLink({ clock }: Engine, user: TelegramUser) {
  const now = clock.now();
  for (const [old, { user: asked, expiresAt }] of tickets) {
    if (expiresAt < now || asked.id === user.id) tickets.delete(old);
  }
  const [code, expiresAt] = [newCode(3), now + LIFETIME];
  tickets.set(hashOf(normalizeCode(code)), { user, expiresAt });
  return { linkCode: code, expiresAt };
}

function requireTicket(w: Workspace, caller: Caller, code: string): Ticket {
  requireConfirmedDevice(w, caller);
  const ticket = tickets.get(hashOf(normalizeCode(code)));
  if (!ticket || (ticket.accountId && ticket.accountId !== w.accountId)) throw notFound('link');
  if (ticket.expiresAt < w.clock.now()) {
    throw new ApiError(410, 'link_expired', 'This code has expired. Open the Mini App again.');
  }
  return ticket;
}

/** Returns whom the code links. It may be the code of a stranger. */
export const findLinkedUser = (w: Workspace, caller: Caller, code: string): TelegramUser =>
  requireTicket(w, caller, code).user;

/**
 * From now on this Telegram user signs in without a code, with at most the permissions of the
 * device that accepted the link.
 */
export function linkTelegram(w: Workspace, caller: Caller, code: string): void {
  const ticket = requireTicket(w, caller, code);
  w.db.run(
    `INSERT OR REPLACE INTO telegramLinks (telegramId, accountId, scopes, madeBy)
      VALUES (?, ?, ?, ?)`,
    ticket.user.id,
    w.accountId,
    JSON.stringify(caller.scopes),
    caller.sessionId,
  );
  ticket.accountId = w.accountId;
}

/** Returns null if the Telegram user is not linked to an account. */
export function signInByTelegram(
  engine: Engine,
  { id, username, firstName }: TelegramUser,
  agent: string,
): OpenedSession | null {
  const { db } = engine;
  const link = db.first<{ accountId: string; scopes: string }>(
    'SELECT accountId, scopes FROM telegramLinks WHERE telegramId = ?',
    id,
  );
  if (!link) return null;
  const { accountId } = link;
  const known = 'SELECT 1 FROM sessions WHERE telegramId = ? AND accountId = ? AND trustedAt > 0';
  return db.transaction(() => {
    const session = openSession(engine, {
      accountId,
      label: `Telegram · ${username ? `@${username}` : `“${firstName}”`}`,
      scopes: JSON.parse(link.scopes),
      agent,
      isTrusted: db.first(known, id, accountId) !== undefined,
    });
    db.run('UPDATE sessions SET telegramId = ? WHERE id = ?', id, session.id);
    return session;
  });
}
