/*
 * Checks the arguments and the data folder, then opens and migrates the database there and invites
 * or uninvites an address in the name of the loopback account, without calling an engine.
 */
import { Clock } from '../base/clock';
import { migrate } from '../base/database/migrate';
import { openSharedDatabase } from '../base/database/openDatabase';
import { isFileOutput } from '../base/fileOutput';
import { hasDatabase } from '../base/newWorkspace';
import { invite, revokeInvitation } from './accountInvites';
import { LOOPBACK_ACCOUNT } from './sessions';

const usage = 'Usage: node dist/engine/main.js invite|uninvite ada@example.org';

/**
 * Runs the command line `invite` or `uninvite` and returns its output. It also works while the
 * engine runs.
 */
export function inviteByCommand(dataFolder: string, [command, email = '']: string[]): string {
  const isKnown = command === 'invite' || command === 'uninvite';
  // A missing address has become '' and fails the pattern, so it ends in the usage text too.
  if (!isKnown || !/^\S+@\S+\.\S+$/.test(email)) throw new Error(usage);
  if (!hasDatabase(dataFolder)) {
    throw new Error(
      `${dataFolder} holds no workspace. Start Tolva once, or set TOLVA_DATA to its data folder.`,
    );
  }
  const db = openSharedDatabase(dataFolder);
  try {
    migrate(db);
    const owner = { db, clock: new Clock(db), accountId: LOOPBACK_ACCOUNT };
    if (command === 'uninvite') {
      return revokeInvitation(owner, email)
        ? `${email} can no longer sign in.`
        : `${email} was not invited.`;
    }
    const code = invite(owner, email);
    // The code stays out of the output when isFileOutput holds. Running the command again
    // suffices, because invite makes a new code each time and its hash replaces the stored one.
    const shown = isFileOutput(process.stdout) ? '(run the command again in a terminal)' : code;
    return `${email} can open an account within two weeks. Another email address needs this code: ${shown}`;
  } finally {
    db.close();
  }
}
