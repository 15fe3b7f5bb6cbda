import { type Engine, workspaceOf } from '../context';
import { createPairingCode } from './pairing';
import { ALL_SCOPES, LOOPBACK_ACCOUNT } from './sessions';

const DAY = 24 * 3600_000;

/**
 * Prints a code for signing in as the owner, who needs it when everybody has to sign in. Only the
 * owner sees the engine's terminal.
 */
export async function printPairingCode(engine: Engine): Promise<void> {
  const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
  const offer = { scopes: ALL_SCOPES, ttlMs: DAY, confirms: true };
  const { code } = await engine.db.retryUntilStored(() => createPairingCode(w, offer));
  console.log(`Pairing code for the owner, valid for one day: ${code}`);
}
