import { notFound, Refusal } from '../base/http/refusal';
import { hashOf, newCode, plainCode } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { type Caller, type OpenedSession, openSession } from './sessions';
import type { TelegramUser } from './telegramLaunch';
import { needConfirmed } from './trust';

/** Somebody in Telegram who waits until the owner of an account takes them for theirs. */
interface Ticket {
  user: TelegramUser;
  expiresAt: number;
  /** Who has done so: they may ask again when the answer was lost. */
  accountId?: string;
}

const LIFETIME = 10 * 60_000;
/** By the hash of its code. */
const tickets = new Map<string, Ticket>();

export function startTelegramLink({ clock }: Engine, user: TelegramUser) {
  const now = clock.now();
  for (const [old, { user: asked, expiresAt }] of tickets) {
    if (expiresAt < now || asked.id === user.id) tickets.delete(old);
  }
  const [code, expiresAt] = [newCode(3), now + LIFETIME];
  tickets.set(hashOf(plainCode(code)), { user, expiresAt });
  return { linkCode: code, expiresAt };
}

/** From now on this Telegram comes in by itself, with no more rights than the device has that says so. */
export function linkTelegram(w: Workspace, caller: Caller, code: string): void {
  needConfirmed(w, caller);
  const ticket = tickets.get(hashOf(plainCode(code)));
  if (!ticket || (ticket.accountId && ticket.accountId !== w.accountId)) throw notFound('link');
  if (ticket.expiresAt < w.clock.now()) {
    throw new Refusal(410, 'link_expired', 'This code has expired. Open the Mini App again.');
  }
  w.db.run(
    'INSERT OR REPLACE INTO telegramLinks (telegramId, accountId, scopes) VALUES (?, ?, ?)',
    ticket.user.id,
    w.accountId,
    JSON.stringify(caller.scopes),
  );
  ticket.accountId = w.accountId;
}

/** The session of a Telegram that is linked; null for any other. */
export function signInByTelegram(
  engine: Engine,
  { id, name }: TelegramUser,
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
      label: `Telegram · ${name.slice(0, 60)}`,
      scopes: JSON.parse(link.scopes),
      agent,
      isTrusted: db.first(known, id, accountId) !== undefined,
    });
    db.run('UPDATE sessions SET telegramId = ? WHERE id = ?', id, session.id);
    return session;
  });
}
