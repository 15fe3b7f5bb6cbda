import type { Engine } from '../context';

type VisitStore = Pick<Engine, 'db'>;

/**
 * Records that a person came through a link or into a room. The entry stays when the person
 * leaves.
 */
export function recordVisit({ db }: VisitStore, place: string, person: string): void {
  db.run('INSERT OR IGNORE INTO visits (place, person) VALUES (?, ?)', place, person);
}

export const hasVisited = ({ db }: VisitStore, place: string, person: string): boolean =>
  db.first('SELECT 1 FROM visits WHERE place = ? AND person = ?', place, person) !== undefined;

export const listVisitors = ({ db }: VisitStore, places: string[]): string[] =>
  db
    .all<{ person: string }>(
      `SELECT DISTINCT person FROM visits WHERE place IN (SELECT value FROM json_each(?))
        ORDER BY rowid`,
      JSON.stringify(places),
    )
    .map(({ person }) => person);
