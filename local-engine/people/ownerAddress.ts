import { Clock } from '../base/clock';
import { asTemporaryError } from '../base/database/databaseErrors';
import { openSharedDatabase } from '../base/database/openDatabase';
import type { DataFolderInUse } from '../base/dataFolder';
import type { ApiError } from '../base/http/apiError';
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

/** Prints why the owner gets no code at the moment. */
function printReason({ code }: ApiError): void {
  const [reason, end] =
    code === 'disk_full'
      ? ['The disk is full', 'there is room']
      : ['Another program has locked the database', 'that program has ended'];
  console.error(
    `${reason}, so there is no code that lets you in. Run \`npm start\` again once ${end}.`,
  );
}

/** Adds a code that lets the owner in. While none can be stored, prints the reason. */
function addCode(url: string, createCode: () => string): string {
  try {
    return `${url}/pair#code=${createCode()}`;
  } catch (error) {
    const trouble = asTemporaryError(error);
    if (!trouble) throw error;
    printReason(trouble);
    return url;
  }
}

/** Returns the address that lets the owner in. */
export const createOwnerAddress = (engine: Pick<Engine, 'db' | 'clock'>, url: string): string =>
  addCode(url, () => createOwnerCode(engine));

/** Like `createOwnerAddress`, for the engine that already runs with this data folder. */
export const createAddressOfRunningEngine = ({ path, address }: DataFolderInUse): string =>
  addCode(address, () => {
    const db = openSharedDatabase(path);
    try {
      return createOwnerCode({ db, clock: new Clock(db) });
    } finally {
      db.close();
    }
  });

/** Prints a code for signing in as the owner, who needs it when everybody has to sign in. */
export async function printOwnerCode(engine: Engine): Promise<void> {
  let isExplained = false;
  const explainOnce = (trouble: ApiError) => {
    if (!isExplained) printReason(trouble);
    isExplained = true;
  };
  const code = await engine.db.retryUntilStored(() => createOwnerCode(engine), explainOnce);
  console.log(`Pairing code for the owner, valid for one day: ${code}`);
}
