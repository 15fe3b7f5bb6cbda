import type { Workspace } from '../context';

/** The homes of a person: the own one, and those in which others have made room. A room has a stream
 * of its own. */
export const homesOf = ({ db, person }: Pick<Workspace, 'db' | 'person'>): string[] => [
  person,
  ...db
    .all<{ home: string }>(
      'SELECT home FROM members WHERE person = ? AND home NOT IN (SELECT id FROM rooms)',
      person,
    )
    .map(({ home }) => home),
];
