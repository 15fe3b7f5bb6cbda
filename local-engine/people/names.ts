import type { Engine } from '../context';

const META = 'name.';
export const LONGEST_NAME = 80;
type Book = Pick<Engine, 'db'>;

/** What a person calls themselves before others. */
export const ownNameOf = ({ db }: Book, id: string): string | undefined =>
  db.first<{ value: string }>('SELECT value FROM meta WHERE key = ?', META + id)?.value;

/** Without a name they are called as before they gave one. */
export function keepOwnName({ db }: Book, id: string, name: string): void {
  if (name) db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', META + id, name);
  else db.run('DELETE FROM meta WHERE key = ?', META + id);
}

/** An address is for its owner alone: others know a person by what stands before the "@". */
function nameInAddress(email: string): string {
  const account = email.replace(/@.*/, '');
  const words = account.split(/[._+-]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ') || account;
}

/** Absent for the owner of this computer who has given none. */
export function knownNameOf(engine: Book, id: string): string | undefined {
  const sql = 'SELECT email FROM accounts WHERE id = ?';
  const email = engine.db.first<{ email: string | null }>(sql, id)?.email;
  return ownNameOf(engine, id) ?? (email ? nameInAddress(email) : undefined);
}
