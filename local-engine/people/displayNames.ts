import { collapseText } from '../../src/engine/migration/text';
import type { Engine } from '../context';

const META_PREFIX = 'name.';
export const MAX_NAME_LENGTH = 80;
type NameStore = Pick<Engine, 'db'>;

/** Returns the name that a person has chosen to show to others. */
export const readChosenName = ({ db }: NameStore, id: string): string | undefined =>
  db.first<{ value: string }>('SELECT value FROM meta WHERE key = ?', META_PREFIX + id)?.value;

/** An empty name deletes the stored one. */
export function saveChosenName({ db }: NameStore, id: string, chosen: string): void {
  const name = collapseText(chosen);
  if (name)
    db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', META_PREFIX + id, name);
  else db.run('DELETE FROM meta WHERE key = ?', META_PREFIX + id);
}

/**
 * Other people must not see the whole e-mail address, so the name comes from the part before the
 * "@".
 */
function nameInAddress(email: string): string {
  const account = email.replace(/@.*/, '');
  const words = account.split(/[._+-]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ') || account;
}

/** Returns undefined for the owner of this computer, unless the owner has chosen a name. */
export function displayNameOf(engine: NameStore, id: string): string | undefined {
  const sql = 'SELECT email FROM accounts WHERE id = ?';
  const email = engine.db.first<{ email: string | null }>(sql, id)?.email;
  return readChosenName(engine, id) ?? (email ? nameInAddress(email) : undefined);
}
