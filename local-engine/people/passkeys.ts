import { notFound, Refusal } from '../base/http/refusal';
import type { Workspace } from '../context';

/** What is kept with a passkey; the private half never leaves the user's device. */
interface PasskeyFacts {
  label: string;
  /** The address for which the browser made it; it works nowhere else. */
  rpId: string;
  publicKey: string;
  /** How often it was used, as it says itself; a lower number comes from a copy. */
  counter: number;
  transports: string[];
  isBackedUp: boolean;
  createdAt: number;
  lastUsedAt?: number;
}

export interface Passkey extends PasskeyFacts {
  id: string;
  revokedAt: number | null;
}

interface PasskeyRow {
  id: string;
  revokedAt: number | null;
  record: string;
}

/** All that the account ever had: those taken back stay in its history. */
export const listPasskeys = (w: Workspace): Passkey[] =>
  w.db
    .all<PasskeyRow>(
      'SELECT id, revokedAt, record FROM passkeys WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(({ record, ...row }) => ({ ...row, ...JSON.parse(record) }));

export const validPasskeys = (w: Workspace): Passkey[] =>
  listPasskeys(w).filter(({ revokedAt }) => revokedAt === null);

export function addPasskey(w: Workspace, id: string, facts: PasskeyFacts): void {
  const added = w.db.run(
    'INSERT OR IGNORE INTO passkeys (id, accountId, record) VALUES (?, ?, ?)',
    id,
    w.accountId,
    JSON.stringify(facts),
  );
  if (added === 0) {
    throw new Refusal(409, 'passkey_already_registered', 'This passkey is registered already.');
  }
}

export function noteUse(w: Workspace, { id, revokedAt: _, ...facts }: Passkey, counter: number) {
  const record = JSON.stringify({ ...facts, counter, lastUsedAt: w.clock.now() });
  w.db.run('UPDATE passkeys SET record = ? WHERE id = ?', record, id);
}

export function revokePasskey(w: Workspace, id: string): void {
  const sql = `UPDATE passkeys SET revokedAt = COALESCE(revokedAt, ?)
    WHERE id = ? AND accountId = ?`;
  if (w.db.run(sql, w.clock.now(), id, w.accountId) === 0) throw notFound('passkey');
}
