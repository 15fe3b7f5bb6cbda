/*
 * Checks that departments without bots stay listed with a count of 0, and that counts are rounded
 * down and never negative, so 2.7 becomes 2 and -1 becomes 0.
 */
import { expect, it } from 'vitest';
import { readCounts } from './kovaRecords';
import { foundBots } from './testing/foundBots';

it('normalizes the bots and departments that the engine found', () => {
  expect(foundBots.bots).toMatchObject([
    { id: 'a', name: 'Ada', threads_count: 3 },
    { id: 'b', name: 'b', shadow_cutover: undefined },
  ]);
  expect(foundBots.departments).toEqual([
    { name: 'Empty', bot_count: 0 },
    { name: 'Sales', bot_count: 1 },
    { name: 'Care', bot_count: 1 },
  ]);
  expect(readCounts({ added: 2.7, updated: -1 })).toEqual({
    ...{ added: 2, updated: 0, unchanged: 0, total_in_archive: 0 },
  });
});
