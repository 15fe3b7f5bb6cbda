import { newId } from '../base/ids';
import { type Engine, workspaceOf } from '../context';
import { markInvitationUsed } from './accountInvites';
import { LOOPBACK_ACCOUNT } from './sessions';

interface AccountRow {
  id: string;
  email: string | null;
}

/** A new account starts with its first bots and a first conversation. */
function createAccount(engine: Engine, id: string, email: string | null): void {
  engine.db.transaction(() => {
    engine.db.run(
      'INSERT INTO accounts (id, email, createdAt) VALUES (?, ?, ?)',
      id,
      email,
      engine.clock.now(),
    );
    engine.callbacks.seedWorkspace(workspaceOf(engine, id), email !== null);
  });
}

export function ensureLoopbackAccount(engine: Engine): void {
  const known = engine.db.first('SELECT id FROM accounts WHERE id = ?', LOOPBACK_ACCOUNT);
  if (known) return;
  engine.db.transaction(() => {
    createAccount(engine, LOOPBACK_ACCOUNT, null);
    engine.db.run("INSERT INTO meta (key, value) VALUES ('ownHost', 'localhost')");
  });
}

/**
 * The host name under which a browser on this computer opens Tolva. Passkeys need a name instead
 * of an IP address. Older data folders stay at 127.0.0.1, because the browser has stored data
 * under that address.
 */
export const readLocalHostName = ({ db }: Pick<Engine, 'db'>): string =>
  db.first<{ value: string }>("SELECT value FROM meta WHERE key = 'ownHost'")?.value ?? '127.0.0.1';

export function findOrCreateAccount(engine: Engine, email: string): string {
  const known = engine.db.first<AccountRow>('SELECT id FROM accounts WHERE email = ?', email);
  if (known) return known.id;
  const id = newId();
  engine.db.transaction(() => {
    createAccount(engine, id, email);
    markInvitationUsed(engine, email, id);
  });
  return id;
}
