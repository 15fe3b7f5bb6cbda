import { ApiError } from '../base/http/apiError';
import { hashOf, newCode, normalizeCode } from '../base/ids';
import type { Engine, Workspace } from '../context';

const LIFETIME = 14 * 24 * 3600_000;

interface Invitation {
  email: string;
  expiresAt: number;
  /** The account that was opened with this invitation. */
  usedBy: string | null;
  revokedAt: number | null;
}

type Inviter = Pick<Workspace, 'db' | 'clock' | 'accountId'>;
type SignUpContext = Pick<Engine, 'db' | 'clock' | 'settings'>;

/**
 * Returns the accounts that belong to an e-mail address or were opened with its invitation. A
 * person who has the invitation code may have used another address.
 */
const findAccounts = ({ db }: Inviter, address: string): string[] =>
  db
    .all<{ id: string }>(
      `SELECT id FROM accounts WHERE email = ?
        UNION SELECT usedBy FROM invitations WHERE email = ? AND usedBy IS NOT NULL`,
      address,
      address,
    )
    .map(({ id }) => id);

/**
 * Allows the owner of an e-mail address, or a person with the returned code, to open an account.
 * A repeated invitation lasts longer and unblocks a blocked account.
 */
export function invite(w: Inviter, email: string): string {
  const address = email.trim().toLowerCase();
  const code = `TOLVA-${newCode(2)}`;
  w.db.transaction(() => {
    const unblocked = findAccounts(w, address).filter((id) => isBlocked(w, id));
    for (const id of unblocked) resetSignIn(w, id);
    w.db.run(
      `INSERT INTO invitations (email, accountId, expiresAt, codeHash) VALUES (?, ?, ?, ?)
        ON CONFLICT (email) DO UPDATE SET accountId = excluded.accountId,
          expiresAt = excluded.expiresAt, codeHash = excluded.codeHash, revokedAt = NULL`,
      address,
      w.accountId,
      w.clock.now() + LIFETIME,
      hashOf(normalizeCode(code)),
    );
  });
  return code;
}

/**
 * An unblocked person signs in by e-mail alone, as on the first day. Passkeys and authenticators
 * may be lost, or belong to another person.
 */
function resetSignIn({ db, clock }: Inviter, id: string): void {
  db.run('DELETE FROM authenticators WHERE accountId = ?', id);
  const sql = 'UPDATE passkeys SET revokedAt = ifnull(revokedAt, ?) WHERE accountId = ?';
  db.run(sql, clock.now(), id);
  db.run('UPDATE accounts SET confirmedAt = NULL WHERE id = ?', id);
}

/**
 * Revokes an invitation and blocks the accounts of the address, also those that came through a
 * link to a bot or a room. Returns false if there is no invitation and no account.
 */
export function revokeInvitation(w: Inviter, email: string): boolean {
  const { db, clock } = w;
  const address = email.trim().toLowerCase();
  return db.transaction(() => {
    const blocked = findAccounts(w, address);
    const note = 'INSERT OR IGNORE INTO invitations (email, accountId, expiresAt) VALUES (?, ?, 0)';
    if (blocked.length > 0) db.run(note, address, w.accountId);
    for (const id of blocked) {
      db.run('UPDATE invitations SET revokedAt = ? WHERE usedBy = ?', clock.now(), id);
      for (const table of ['sessions', 'pairings', 'telegramLinks', 'knownBrowsers']) {
        db.run(`DELETE FROM ${table} WHERE accountId = ?`, id);
      }
    }
    const sql = 'UPDATE invitations SET revokedAt = ? WHERE email = ?';
    return db.run(sql, clock.now(), address) > 0;
  });
}

/** Returns when the last invitation of an account was revoked, or null if one is still valid. */
export function blockedSince({ db }: Pick<Engine, 'db'>, accountId: string): number | null {
  const invitations = db.all<Invitation>(
    `SELECT * FROM invitations
      WHERE usedBy = ? OR email = (SELECT email FROM accounts WHERE id = ?)`,
    accountId,
    accountId,
  );
  const ends = invitations.flatMap(({ revokedAt }) => revokedAt ?? []);
  return invitations.length > 0 && ends.length === invitations.length ? Math.max(...ends) : null;
}

export const isBlocked = (engine: Pick<Engine, 'db'>, accountId: string): boolean =>
  blockedSince(engine, accountId) !== null;

/** Returns all blocked accounts. */
export const listBlocked = ({ db }: Pick<Engine, 'db'>): string[] =>
  db
    .all<{ id: string }>(
      `SELECT id FROM accounts
        WHERE id IN (SELECT usedBy FROM invitations WHERE revokedAt IS NOT NULL)
          OR email IN (SELECT email FROM invitations WHERE revokedAt IS NOT NULL)`,
    )
    .map(({ id }) => id)
    .filter((id) => isBlocked({ db }, id));

export const hasAccount = ({ db }: Pick<Engine, 'db'>, email: string): boolean =>
  db.first('SELECT 1 FROM accounts WHERE email = ?', email) !== undefined;

/** Whether people other than the owner of this computer have an account or a valid invitation. */
export function hasGuests({ db, clock, settings }: SignUpContext): boolean {
  const sql = `SELECT 1 FROM accounts WHERE email IS NOT NULL
    UNION ALL SELECT 1 FROM invitations WHERE expiresAt > ? AND usedBy IS NULL AND revokedAt IS NULL`;
  return settings.isSignUpOpen || db.first(sql, clock.now()) !== undefined;
}

/**
 * Whether an e-mail address has an account or may open one. `isInvited` means that the person
 * came through an invitation link.
 */
export function canSignIn(
  { db, clock, settings }: SignUpContext,
  email: string,
  isInvited = false,
): boolean {
  const account = db.first<{ id: string }>('SELECT id FROM accounts WHERE email = ?', email);
  if (account) return !isBlocked({ db }, account.id);
  if (settings.isSignUpOpen || isInvited) return true;
  const sql = `SELECT 1 FROM invitations
    WHERE email = ? AND expiresAt > ? AND usedBy IS NULL AND revokedAt IS NULL`;
  return db.first(sql, email, clock.now()) !== undefined;
}

export function requireCanSignIn(engine: SignUpContext, email: string, isInvited = false): void {
  if (canSignIn(engine, email, isInvited)) return;
  const text = 'This address has no account here. Ask the owner of this Tolva for an invitation.';
  throw new ApiError(403, 'invitation_needed', text);
}

/** Returns the invitation of a code. Throws if it can no longer open an account. */
export function requireInvitation({ db, clock }: SignUpContext, code: string): Invitation {
  const found = db.first<Invitation>(
    'SELECT * FROM invitations WHERE codeHash = ?',
    hashOf(normalizeCode(code)),
  );
  if (!found) throw new ApiError(403, 'invite_code_invalid', 'This invitation does not exist.');
  if (found.revokedAt !== null) {
    throw new ApiError(403, 'invite_code_revoked', 'This invitation was withdrawn.');
  }
  if (found.usedBy !== null) {
    throw new ApiError(409, 'invite_code_already_redeemed', 'This invitation was already used.');
  }
  if (found.expiresAt <= clock.now()) {
    throw new ApiError(403, 'invite_code_expired', 'This invitation has expired.');
  }
  return found;
}

/** Records which account was opened with the invitation of an e-mail address, if there is one. */
export function markInvitationUsed(
  { db }: Pick<Engine, 'db'>,
  email: string,
  accountId: string,
): void {
  const sql = `UPDATE invitations SET usedBy = ?
    WHERE email = ? AND usedBy IS NULL AND revokedAt IS NULL`;
  db.run(sql, accountId, email);
}
