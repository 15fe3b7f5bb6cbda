import type { Engine } from '../context';

const META = 'name.';

/** What a person calls themselves before others. */
export const ownNameOf = ({ db }: Pick<Engine, 'db'>, id: string): string | undefined =>
  db.first<{ value: string }>('SELECT value FROM meta WHERE key = ?', META + id)?.value;

export function keepOwnName({ db }: Pick<Engine, 'db'>, id: string, name: string): void {
  db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', META + id, name);
}
