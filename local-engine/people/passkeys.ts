import { ApiError, notFound } from '../base/http/apiError';
import type { Workspace } from '../context';

/** What is stored for a passkey. The private key never leaves the user's device. */
interface PasskeyRecord {
  label: string;
  /** The host name for which the browser created the passkey. It works nowhere else. */
  rpId: string;
  publicKey: string;
  /** The passkey's own count of its uses. A lower number means that the passkey was copied. */
  counter: number;
  transports: string[];
  isBackedUp: boolean;
  createdAt: number;
  lastUsedAt?: number;
}

export interface Passkey extends PasskeyRecord {
  id: string;
  revokedAt: number | null;
}

interface PasskeyRow {
  id: string;
  revokedAt: number | null;
  record: string;
}

/** Returns all passkeys of the account, including revoked ones for its history. */
export const listPasskeys = (w: Workspace): Passkey[] =>
  w.db
    .all<PasskeyRow>(
      'SELECT id, revokedAt, record FROM passkeys WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(({ record, ...row }) => ({ ...row, ...JSON.parse(record) }));

export const validPasskeys = (w: Workspace): Passkey[] =>
  listPasskeys(w).filter(({ revokedAt }) => revokedAt === null);

export function addPasskey(w: Workspace, id: string, facts: PasskeyRecord): void {
  const added = w.db.run(
    'INSERT OR IGNORE INTO passkeys (id, accountId, record) VALUES (?, ?, ?)',
    id,
    w.accountId,
    JSON.stringify(facts),
  );
  if (added === 0) {
    throw new ApiError(409, 'passkey_already_registered', 'This passkey is registered already.');
  }
}

export function recordPasskeyUse(
  w: Workspace,
  { id, revokedAt: _, ...facts }: Passkey,
  counter: number,
) {
  const record = JSON.stringify({ ...facts, counter, lastUsedAt: w.clock.now() });
  w.db.run('UPDATE passkeys SET record = ? WHERE id = ?', record, id);
}

export function revokePasskey(w: Workspace, id: string): void {
  const sql = `UPDATE passkeys SET revokedAt = COALESCE(revokedAt, ?)
    WHERE id = ? AND accountId = ?`;
  if (w.db.run(sql, w.clock.now(), id, w.accountId) === 0) throw notFound('passkey');
}
