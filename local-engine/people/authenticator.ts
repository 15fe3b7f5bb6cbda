import { Secret, TOTP } from 'otpauth';
import { ApiError } from '../base/http/apiError';
import { hashOf, newCode, normalizeCode } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { cancelRegistrations } from './passkeyTokens';

interface Row {
  sealed: string;
  confirmedAt: number | null;
  /** The time step of the last accepted code. */
  lastStep: number;
  backupCodes: string;
}

const BACKUP_CODES = 8;
const PERIOD = 30;

const findRow = ({ db }: Engine, accountId: string) =>
  db.first<Row>('SELECT * FROM authenticators WHERE accountId = ?', accountId);

export const hasAuthenticator = (engine: Engine, accountId: string): boolean =>
  typeof findRow(engine, accountId)?.confirmedAt === 'number';

/**
 * Returns the e-mail address that receives the sign-in codes of an account. If the account has an
 * authenticator app, signing in then also requires a code from the app.
 */
export const emailOf = ({ db }: Engine, accountId: string): string | null =>
  db.first<{ email: string | null }>('SELECT email FROM accounts WHERE id = ?', accountId)?.email ??
  null;

/** Creates a new secret and returns the link that an authenticator app reads. */
export function startAuthenticator(w: Workspace): string {
  const email = emailOf(w, w.accountId);
  if (!email) {
    throw new ApiError(409, 'totp_unavailable', 'This account does not sign in by email.');
  }
  if (hasAuthenticator(w, w.accountId)) {
    throw new ApiError(409, 'totp_enabled', 'An authenticator app is connected already.');
  }
  const totp = new TOTP({ issuer: 'Tolva', label: email, period: PERIOD });
  const sql = 'INSERT OR REPLACE INTO authenticators (accountId, sealed) VALUES (?, ?)';
  w.db.run(sql, w.accountId, w.vault.encrypt(totp.secret.base32));
  return totp.toString();
}

/** Accepts each code of the app only once, so that an observer cannot use it again. */
function acceptsAppCode(engine: Engine, accountId: string, row: Row, token: string): boolean {
  const totp = new TOTP({
    secret: Secret.fromBase32(engine.vault.decrypt(row.sealed)),
    period: PERIOD,
  });
  const timestamp = engine.clock.now();
  const drift = totp.validate({ token, timestamp, window: 1 });
  if (drift === null) return false;
  const step = totp.counter({ timestamp }) + drift;
  const sql = 'UPDATE authenticators SET lastStep = ? WHERE accountId = ? AND lastStep < ?';
  return engine.db.run(sql, step, accountId, step) === 1;
}

function acceptsBackupCode({ db }: Engine, accountId: string, row: Row, code: string): boolean {
  const left: string[] = JSON.parse(row.backupCodes);
  const others = left.filter((hash) => hash !== hashOf(normalizeCode(code)));
  const sql = 'UPDATE authenticators SET backupCodes = ? WHERE accountId = ?';
  return others.length < left.length && db.run(sql, JSON.stringify(others), accountId) === 1;
}

/** Accepts a code of the authenticator app, or one of the backup codes. */
export function acceptsSecondFactor(engine: Engine, accountId: string, code: string): boolean {
  const row = findRow(engine, accountId);
  if (!row?.confirmedAt) return false;
  return (
    acceptsAppCode(engine, accountId, row, code.replace(/\s/g, '')) ||
    acceptsBackupCode(engine, accountId, row, code)
  );
}

/**
 * The first code proves that the app has the secret. Returns the backup codes, which cannot be
 * read again later.
 */
export function confirmAuthenticator(w: Workspace, code: string): string[] {
  const row = findRow(w, w.accountId);
  if (!row || row.confirmedAt || !acceptsAppCode(w, w.accountId, row, code)) {
    throw new ApiError(400, 'invalid_totp_code', 'This code does not match.');
  }
  const codes = Array.from({ length: BACKUP_CODES }, () => newCode(2));
  w.db.run(
    'UPDATE authenticators SET confirmedAt = ?, backupCodes = ? WHERE accountId = ?',
    w.clock.now(),
    JSON.stringify(codes.map((one) => hashOf(normalizeCode(one)))),
    w.accountId,
  );
  cancelRegistrations(w);
  return codes;
}

/**
 * A set-up that started while the account had no passkey needed no proof, so it must end when the
 * first passkey is added.
 */
export function deletePendingAuthenticator(w: Workspace): void {
  w.db.run('DELETE FROM authenticators WHERE accountId = ? AND confirmedAt IS NULL', w.accountId);
}

export function removeAuthenticator(w: Workspace): void {
  w.db.run('DELETE FROM authenticators WHERE accountId = ?', w.accountId);
}
