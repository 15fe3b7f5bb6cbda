import type { Workspace } from '../context';

/**
 * Returns the person's own workspace and those of others in which the person is a member. Rooms
 * are left out, because each has its own event stream.
 */
export const listWorkspaceIds = ({ db, person }: Pick<Workspace, 'db' | 'person'>): string[] => [
  person,
  ...db
    .all<{ home: string }>(
      'SELECT home FROM members WHERE person = ? AND home NOT IN (SELECT id FROM rooms)',
      person,
    )
    .map(({ home }) => home),
];
