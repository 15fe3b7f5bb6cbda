import { Refusal } from '../base/http/refusal';
import { hashOf, newCode, plainCode } from '../base/ids';
import type { Engine, Workspace } from '../context';

const LIFETIME = 14 * 24 * 3600_000;

interface Invitation {
  email: string;
  expiresAt: number;
  /** The account that it opened. */
  usedBy: string | null;
  revokedAt: number | null;
}

type Inviter = Pick<Workspace, 'db' | 'clock' | 'accountId'>;
type Doorkeeper = Pick<Engine, 'db' | 'clock' | 'settings'>;

/** Whose account an address or its invitation has opened; a code may have led another one here. */
const accountsBehind = ({ db }: Inviter, address: string): string[] =>
  db
    .all<{ id: string }>(
      `SELECT id FROM accounts WHERE email = ?
        UNION SELECT usedBy FROM invitations WHERE email = ? AND usedBy IS NOT NULL`,
      address,
      address,
    )
    .map(({ id }) => id);

/** Lets whoever reads the letters of an address open an account, or whoever has the code that this
 * gives. Inviting again makes it last, and lets somebody back in who was put out. */
export function invite(w: Inviter, email: string): string {
  const address = email.trim().toLowerCase();
  const code = `TOLVA-${newCode(2)}`;
  w.db.transaction(() => {
    const comeBack = accountsBehind(w, address).filter((id) => isShut(w, id));
    for (const id of comeBack) beginAnew(w, id);
    w.db.run(
      `INSERT INTO invitations (email, accountId, expiresAt, codeHash) VALUES (?, ?, ?, ?)
        ON CONFLICT (email) DO UPDATE SET accountId = excluded.accountId,
          expiresAt = excluded.expiresAt, codeHash = excluded.codeHash, revokedAt = NULL`,
      address,
      w.accountId,
      w.clock.now() + LIFETIME,
      hashOf(plainCode(code)),
    );
  });
  return code;
}

/** Whoever was put out and is let in again comes as on the first day, by e-mail alone: the other ways
 * in that were set up may be lost, or somebody else's. */
function beginAnew({ db, clock }: Inviter, id: string): void {
  db.run('DELETE FROM authenticators WHERE accountId = ?', id);
  const sql = 'UPDATE passkeys SET revokedAt = ifnull(revokedAt, ?) WHERE accountId = ?';
  db.run(sql, clock.now(), id);
  db.run('UPDATE accounts SET confirmedAt = NULL WHERE id = ?', id);
}

/** Takes an invitation back and shuts the accounts behind the address, also of somebody who came by the
 * link of a bot or a room. False when there is nothing of the kind. */
export function revokeInvitation(w: Inviter, email: string): boolean {
  const { db, clock } = w;
  const address = email.trim().toLowerCase();
  return db.transaction(() => {
    const shut = accountsBehind(w, address);
    const note = 'INSERT OR IGNORE INTO invitations (email, accountId, expiresAt) VALUES (?, ?, 0)';
    if (shut.length > 0) db.run(note, address, w.accountId);
    for (const id of shut) {
      db.run('UPDATE invitations SET revokedAt = ? WHERE usedBy = ?', clock.now(), id);
      for (const table of ['sessions', 'pairings', 'telegramLinks', 'knownBrowsers']) {
        db.run(`DELETE FROM ${table} WHERE accountId = ?`, id);
      }
    }
    const sql = 'UPDATE invitations SET revokedAt = ? WHERE email = ?';
    return db.run(sql, clock.now(), address) > 0;
  });
}

/** Since when all invitations of an account are taken back, as long as no other one has followed. */
export function shutSince({ db }: Pick<Engine, 'db'>, accountId: string): number | null {
  const came = db.all<Invitation>(
    `SELECT * FROM invitations
      WHERE usedBy = ? OR email = (SELECT email FROM accounts WHERE id = ?)`,
    accountId,
    accountId,
  );
  const ends = came.flatMap(({ revokedAt }) => revokedAt ?? []);
  return came.length > 0 && ends.length === came.length ? Math.max(...ends) : null;
}

export const isShut = (engine: Pick<Engine, 'db'>, accountId: string): boolean =>
  shutSince(engine, accountId) !== null;

/** Everybody who was put out. */
export const listShut = ({ db }: Pick<Engine, 'db'>): string[] =>
  db
    .all<{ id: string }>(
      `SELECT id FROM accounts
        WHERE id IN (SELECT usedBy FROM invitations WHERE revokedAt IS NOT NULL)
          OR email IN (SELECT email FROM invitations WHERE revokedAt IS NOT NULL)`,
    )
    .map(({ id }) => id)
    .filter((id) => isShut({ db }, id));

export const hasAccount = ({ db }: Pick<Engine, 'db'>, email: string): boolean =>
  db.first('SELECT 1 FROM accounts WHERE email = ?', email) !== undefined;

/** Whether others than the owner of this computer live here, or are awaited. */
export function hasGuests({ db, clock, settings }: Doorkeeper): boolean {
  const sql = `SELECT 1 FROM accounts WHERE email IS NOT NULL
    UNION ALL SELECT 1 FROM invitations WHERE expiresAt > ? AND usedBy IS NULL AND revokedAt IS NULL`;
  return settings.isOpen || db.first(sql, clock.now()) !== undefined;
}

/** Whether an address has an account here or was asked to make one. `isInvited`: whoever asks has come by
 * a link that invites them. */
export function isWelcome(
  { db, clock, settings }: Doorkeeper,
  email: string,
  isInvited = false,
): boolean {
  const account = db.first<{ id: string }>('SELECT id FROM accounts WHERE email = ?', email);
  if (account) return !isShut({ db }, account.id);
  if (settings.isOpen || isInvited) return true;
  const sql = `SELECT 1 FROM invitations
    WHERE email = ? AND expiresAt > ? AND usedBy IS NULL AND revokedAt IS NULL`;
  return db.first(sql, email, clock.now()) !== undefined;
}

export function needWelcome(engine: Doorkeeper, email: string, isInvited = false): void {
  if (isWelcome(engine, email, isInvited)) return;
  const text = 'This address has no account here. Ask the owner of this Tolva for an invitation.';
  throw new Refusal(403, 'invitation_needed', text);
}

/** The invitation of a code, as long as it may open an account. */
export function needInvitation({ db, clock }: Doorkeeper, code: string): Invitation {
  const found = db.first<Invitation>(
    'SELECT * FROM invitations WHERE codeHash = ?',
    hashOf(plainCode(code)),
  );
  if (!found) throw new Refusal(403, 'invite_code_invalid', 'This invitation does not exist.');
  if (found.revokedAt !== null) {
    throw new Refusal(403, 'invite_code_revoked', 'This invitation was taken back.');
  }
  if (found.usedBy !== null) {
    throw new Refusal(409, 'invite_code_already_redeemed', 'This invitation was already used.');
  }
  if (found.expiresAt <= clock.now()) {
    throw new Refusal(403, 'invite_code_expired', 'This invitation has expired.');
  }
  return found;
}

/** Notes which account came by the invitation of an address, if there is one. */
export function noteUse({ db }: Pick<Engine, 'db'>, email: string, accountId: string): void {
  const sql = `UPDATE invitations SET usedBy = ?
    WHERE email = ? AND usedBy IS NULL AND revokedAt IS NULL`;
  db.run(sql, accountId, email);
}
