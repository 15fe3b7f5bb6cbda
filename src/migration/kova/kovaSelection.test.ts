/*
 * Checks which ids each selection mode returns, and that the search does not limit them.
 */
import { expect, it } from 'vitest';
import { filterKovaBots, kovaSelection } from './kovaSelection';
import { foundBots } from './testing/foundBots';

it('selects from all bots, also those hidden by the search', () => {
  // "gone" matches no found bot, so it must be missing from the result.
  const choice = { single: 'a', picked: ['b', 'gone'], section: '' };
  const idsBy = (mode: Parameters<typeof kovaSelection>[0], more = {}) =>
    kovaSelection(mode, foundBots.bots, { ...choice, ...more })?.ids;
  expect(filterKovaBots(foundBots.bots, ' WRI', '').map(({ id }) => id)).toEqual(['a']);
  expect([idsBy('single_bot'), idsBy('selected_bots'), idsBy('all')]).toEqual([
    ['a'],
    ['b'],
    ['a', 'b'],
  ]);
  // An empty section must give null and not select the bots without a department.
  expect([idsBy('department'), idsBy('department', { section: 'Care' })]).toEqual([
    undefined,
    ['b'],
  ]);
  expect(kovaSelection('all', [], choice)).toBeNull();
});
