import type { Engine } from '../context';

type Data = Pick<Engine, 'db'>;

/** Notes that somebody has come by a link, or into a room. It stays when they leave. */
export function noteVisit({ db }: Data, place: string, person: string): void {
  db.run('INSERT OR IGNORE INTO visits (place, person) VALUES (?, ?)', place, person);
}

export const hasVisited = ({ db }: Data, place: string, person: string): boolean =>
  db.first('SELECT 1 FROM visits WHERE place = ? AND person = ?', place, person) !== undefined;

export const listVisitors = ({ db }: Data, places: string[]): string[] =>
  db
    .all<{ person: string }>(
      `SELECT DISTINCT person FROM visits WHERE place IN (SELECT value FROM json_each(?))
        ORDER BY rowid`,
      JSON.stringify(places),
    )
    .map(({ person }) => person);
