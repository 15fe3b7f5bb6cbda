import { join } from 'node:path';
import { Clock } from '../base/clock';
import { Database } from '../base/database/database';
import type { DataFolderInUse } from '../base/dataFolder';
import type { Engine } from '../context';
import { createPairingCode } from './pairing';
import { ALL_SCOPES, LOOPBACK_ACCOUNT } from './sessions';

const DAY = 24 * 3600_000;

// Codes for the owner are only printed, because bots may read files without a question. Whoever
// sees the engine's terminal is its owner.

const createOwnerCode = ({ db, clock }: Pick<Engine, 'db' | 'clock'>): string =>
  createPairingCode(
    { db, clock, accountId: LOOPBACK_ACCOUNT },
    { scopes: ALL_SCOPES, ttlMs: DAY, confirms: true },
  ).code;

/** Returns the address that lets the owner in. While it cannot be stored, it has no code. */
export function createOwnerAddress(engine: Pick<Engine, 'db' | 'clock'>, url: string): string {
  let code = '';
  engine.db.attempt(() => {
    code = createOwnerCode(engine);
  });
  return code ? `${url}/pair#code=${code}` : url;
}

/** Like `createOwnerAddress`, for the engine that already runs with this data folder. */
export function createAddressOfRunningEngine({ path, address }: DataFolderInUse): string {
  const db = new Database(join(path, 'tolva.db'));
  try {
    return createOwnerAddress({ db, clock: new Clock(db) }, address);
  } finally {
    db.close();
  }
}

/** Prints a code for signing in as the owner, who needs it when everybody has to sign in. */
export async function printOwnerCode(engine: Engine): Promise<void> {
  const code = await engine.db.retryUntilStored(() => createOwnerCode(engine));
  console.log(`Pairing code for the owner, valid for one day: ${code}`);
}
