import { type Engine, workspaceOf } from '../context';
import { offerPairing } from './pairing';
import { ALL_SCOPES, LOOPBACK_ACCOUNT } from './sessions';

const DAY = 24 * 3600_000;

/** Shows the owner, who alone sees the engine's terminal, the way in where everybody signs in. */
export async function printStartCode(engine: Engine): Promise<void> {
  const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
  const offer = { scopes: ALL_SCOPES, ttlMs: DAY, confirms: true };
  const { code } = await engine.db.insist(() => offerPairing(w, offer));
  console.log(`Pairing code: ${code}`);
}
