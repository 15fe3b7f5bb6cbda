import { notFound } from '../../base/http/apiError';
import { hashOf, newCode, newToken, normalizeCode } from '../../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { type LinkedMac, linkMac, listMacs, unlinkMac } from './macs';

const LIFETIME_SEC = 600;

interface PairingRow extends Pick<LinkedMac, 'label' | 'appVersion'> {
  deviceHash: string;
  expiresAt: number;
  /** The account whose user has allowed or refused the code. Null until then. */
  accountId: string | null;
  isRefused: number;
  macId: string | null;
}

/**
 * Starts to link the desktop app of a Mac with an account. The app polls with the returned
 * `deviceCode`; the user confirms the short `userCode` in the browser.
 */
export function startPairing(
  engine: Engine,
  { label, appVersion }: Pick<LinkedMac, 'label' | 'appVersion'>,
) {
  const [deviceCode, userCode, now] = [newToken(), newCode(2), engine.clock.now()];
  engine.db.run('DELETE FROM bridgePairings WHERE expiresAt < ?', now);
  engine.db.run(
    `INSERT INTO bridgePairings (deviceHash, codeHash, label, appVersion, expiresAt)
      VALUES (?, ?, ?, ?, ?)`,
    hashOf(deviceCode),
    hashOf(normalizeCode(userCode)),
    label,
    appVersion,
    now + LIFETIME_SEC * 1000,
  );
  return { deviceCode, userCode, expiresInSec: LIFETIME_SEC };
}

export function decidePairing(w: Workspace, userCode: string, isAllowed: boolean): void {
  const changed = w.db.run(
    `UPDATE bridgePairings SET accountId = ?, isRefused = ?
      WHERE codeHash = ? AND expiresAt > ? AND accountId IS NULL`,
    w.accountId,
    isAllowed ? 0 : 1,
    hashOf(normalizeCode(userCode)),
    w.clock.now(),
  );
  if (changed === 0) throw notFound('code');
}

/** Returns the credential once the user has confirmed the code, else the status of the pairing. */
export function pollPairing(engine: Engine, deviceCode: string) {
  const row = engine.db.first<PairingRow>(
    'SELECT * FROM bridgePairings WHERE deviceHash = ? AND expiresAt > ?',
    hashOf(deviceCode),
    engine.clock.now(),
  );
  if (!row) return 'expired_token';
  if (row.isRefused) return 'access_denied';
  if (!row.accountId) return 'pending';
  const owner = workspaceOf(engine, row.accountId);
  return engine.db.transaction(() => {
    // The app polls again if it did not receive the credential. An unused credential is then
    // replaced.
    const previousMac = listMacs(owner).find(({ deviceId }) => deviceId === row.macId);
    if (row.macId && (!previousMac || previousMac.lastSeenAt)) return 'expired_token';
    if (previousMac) unlinkMac(owner, previousMac.deviceId);
    const credential = linkMac(owner, row);
    engine.db.run(
      'UPDATE bridgePairings SET macId = ? WHERE deviceHash = ?',
      credential.deviceId,
      row.deviceHash,
    );
    return credential;
  });
}
