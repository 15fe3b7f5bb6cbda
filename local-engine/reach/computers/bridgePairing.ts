import { notFound } from '../../base/http/refusal';
import { hashOf, newCode, newToken, plainCode } from '../../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { type LinkedMac, linkMac, listMacs, unlinkMac } from './macs';

const LIFETIME_S = 600;

interface PairingRow extends Pick<LinkedMac, 'label' | 'appVersion'> {
  deviceHash: string;
  expiresAt: number;
  /** Whoever has confirmed the code. */
  accountId: string | null;
  isRefused: number;
  macId: string | null;
}

/** Gives the app a secret to ask with, and the user a short code to confirm. */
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
    hashOf(plainCode(userCode)),
    label,
    appVersion,
    now + LIFETIME_S * 1000,
  );
  return { deviceCode, userCode, expiresInSec: LIFETIME_S };
}

/** The user's word on the computer that shows this code. */
export function decidePairing(w: Workspace, userCode: string, isAllowed: boolean): void {
  const changed = w.db.run(
    `UPDATE bridgePairings SET accountId = ?, isRefused = ?
      WHERE codeHash = ? AND expiresAt > ? AND accountId IS NULL`,
    w.accountId,
    isAllowed ? 0 : 1,
    hashOf(plainCode(userCode)),
    w.clock.now(),
  );
  if (changed === 0) throw notFound('code');
}

/** The credential once the code is confirmed, else a word on how it stands. */
export function collectPairing(engine: Engine, deviceCode: string) {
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
    // The app asks again when an answer was lost. What nobody received is replaced.
    const former = listMacs(owner).find(({ deviceId }) => deviceId === row.macId);
    if (row.macId && (!former || former.lastSeenAt)) return 'expired_token';
    if (former) unlinkMac(owner, former.deviceId);
    const credential = linkMac(owner, row);
    engine.db.run(
      'UPDATE bridgePairings SET macId = ? WHERE deviceHash = ?',
      credential.deviceId,
      row.deviceHash,
    );
    return credential;
  });
}
