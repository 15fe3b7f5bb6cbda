import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Clock } from '../base/clock';
import { Database } from '../base/database/database';
import { migrate } from '../base/database/migrate';
import { invite, revokeInvitation } from './invitations';
import { LOOPBACK_ACCOUNT } from './sessions';

const usage = 'Say "invite ada@example.org" or "uninvite ada@example.org".';

/**
 * Runs the command line `invite` or `uninvite` and returns its output. It also works while the
 * engine runs.
 */
export function inviteByCommand(dataFolder: string, [command, email = '']: string[]): string {
  const path = join(dataFolder, 'tolva.db');
  const isKnown = command === 'invite' || command === 'uninvite';
  if (!isKnown || !/^\S+@\S+\.\S+$/.test(email)) throw new Error(usage);
  if (!existsSync(path)) throw new Error(`Start Tolva once before: ${path} does not exist yet.`);
  const db = new Database(path);
  try {
    migrate(db);
    const owner = { db, clock: new Clock(db), accountId: LOOPBACK_ACCOUNT };
    if (command === 'uninvite') {
      return revokeInvitation(owner, email)
        ? `${email} can no longer sign in.`
        : `${email} was not invited.`;
    }
    const code = invite(owner, email);
    return `${email} may sign in for two weeks. By another address it takes this code: ${code}`;
  } finally {
    db.close();
  }
}
