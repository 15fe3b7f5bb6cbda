import { type Engine, workspaceOf } from '../context';
import { offerPairing } from './pairing';
import { ALL_SCOPES, LOOPBACK_ACCOUNT } from './sessions';

const DAY = 24 * 3600_000;

/**
 * Only the owner sees the engine's terminal, so its code lets the owner in when everybody has to
 * sign in.
 */
export async function printPairingCode(engine: Engine): Promise<void> {
  const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
  const offer = { scopes: ALL_SCOPES, ttlMs: DAY, confirms: true };
  const { code } = await engine.db.retryUntilStored(() => offerPairing(w, offer));
  console.log(`Pairing code: ${code}`);
}
