import { ApiError, notFound } from '../base/http/apiError';
import { hashOf, newCode, newId, normalizeCode } from '../base/ids';
import type { Engine, Workspace } from '../context';
import { type NewSession, type OpenedSession, openSession } from './sessions';

interface PairingRow {
  id: string;
  accountId: string;
  scopes: string;
  label: string | null;
  madeBy: string | null;
  confirms: number;
  expiresAt: number;
  attemptId: string | null;
  sessionId: string | null;
}

interface PairingOffer {
  scopes: string[];
  /** The device's label if it sends none. */
  label?: string;
  ttlMs: number;
  /** The session that requests the code; null at the engine's computer. */
  madeBy?: string | null;
  /** Whether the code proves that the device belongs to the account's owner. */
  confirms?: boolean;
}

interface PairingAttempt {
  code: string;
  label: string | undefined;
  attemptId: string | undefined;
  agent: string;
}

export function createPairingCode(
  w: Pick<Workspace, 'db' | 'clock' | 'accountId'>,
  offer: PairingOffer,
) {
  const { scopes, label = null, ttlMs, madeBy = null, confirms = false } = offer;
  const [id, code, expiresAt] = [newId(), newCode(3), w.clock.now() + ttlMs];
  w.db.run('DELETE FROM pairings WHERE expiresAt < ?', w.clock.now() - 24 * 3600_000);
  w.db.run(
    `INSERT INTO pairings (id, accountId, codeHash, scopes, label, expiresAt, madeBy, confirms)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    hashOf(normalizeCode(code)),
    JSON.stringify(scopes),
    label,
    expiresAt,
    madeBy,
    Number(confirms),
  );
  return { id, code, expiresAt };
}

export function revokePairing(w: Workspace, id: string): void {
  const gone = w.db.run('DELETE FROM pairings WHERE id = ? AND accountId = ?', id, w.accountId);
  if (gone === 0) throw notFound('pairing');
}

const findPairing = ({ db }: Engine, code: string): PairingRow | undefined =>
  db.first('SELECT * FROM pairings WHERE codeHash = ?', hashOf(normalizeCode(code)));

/**
 * Whether this is a valid code that the engine has printed. On its own computer such a code lets the
 * owner in with any number of browsers.
 */
export function isPrintedCode(engine: Engine, code: string): boolean {
  const row = findPairing(engine, code);
  return row?.confirms === 1 && row.expiresAt >= engine.clock.now();
}

/**
 * Exchanges a code for a session. If the response was lost, the same attempt may repeat the
 * request, and a new session replaces the lost one.
 */
export function pair(engine: Engine, attempt: PairingAttempt): OpenedSession {
  const row = findPairing(engine, attempt.code);
  if (!row) throw new ApiError(401, 'pairing_code_wrong', 'This code is not valid.');
  const isRepeat = row.attemptId !== null && row.attemptId === attempt.attemptId;
  if (row.sessionId !== null && !isRepeat) {
    throw new ApiError(401, 'pairing_invalid', 'This code was already used.');
  }
  if (row.expiresAt < engine.clock.now()) {
    throw new ApiError(401, 'pairing_expired', 'This code has expired.');
  }
  return engine.db.transaction(() => {
    if (row.sessionId) engine.db.run('DELETE FROM sessions WHERE id = ?', row.sessionId);
    const wanted: NewSession = {
      accountId: row.accountId,
      label: attempt.label ?? row.label ?? undefined,
      isTrusted: row.confirms === 1,
      broughtBy: row.madeBy,
      scopes: JSON.parse(row.scopes),
      agent: attempt.agent,
      confirmationCode: normalizeCode(attempt.code).slice(-4),
    };
    const session = openSession(engine, wanted);
    engine.db.run(
      'UPDATE pairings SET attemptId = ?, sessionId = ? WHERE id = ?',
      attempt.attemptId ?? null,
      session.id,
      row.id,
    );
    return session;
  });
}
