import type { Workspace } from '../context';

/** The homes of a person: the own one, and those in which others have made room. */
export const homesOf = ({ db, person }: Pick<Workspace, 'db' | 'person'>): string[] => [
  person,
  ...db
    .all<{ home: string }>('SELECT home FROM members WHERE person = ?', person)
    .map(({ home }) => home),
];
