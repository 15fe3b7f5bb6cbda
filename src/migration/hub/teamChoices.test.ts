/*
 * Checks that `findMissingBots` merges links by missing id, keeps the order in which the ids first
 * appear, and drops a repeated place.
 */
import { expect, it } from 'vitest';
import { findMissingBots } from './teamChoices';

it('lists a missing teammate once, with all of its places', () => {
  const link = (missing_source_id: string, note: string) => ({
    from_source_agent_id: 'a',
    missing_source_id,
    kind: 'agent' as const,
    note,
  });
  // Only the first separator ends the name, so "Night · late" stays one place.
  const unresolved_links = [
    link('g', 'Gus · Office'),
    link('h', 'Hana'),
    link('g', 'Gus · Night · late'),
    link('g', 'Gus · Office'),
  ];
  expect(findMissingBots({ unresolved_links })).toEqual([
    { id: 'g', name: 'Gus', places: ['Office', 'Night · late'] },
    { id: 'h', name: 'Hana', places: [] },
  ]);
});
