/*
 * Checks the practice rule with three pairs of bots: shared bots are skipped in the list, but a
 * selected shared bot makes the answer false.
 */
import { expect, it } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { makeBot } from '../../shell/engineState/testEngine';
import { allBotsUsePractice } from './allBotsUsePractice';

it('detects from the bots alone that only the practice model is in use', () => {
  const practiceBot = makeBot('a', { modelSelection: { instanceId: 'practice', model: 'm' } });
  const other = makeBot('b', { modelSelection: { instanceId: 'claude', model: 'm' } });
  const sharedBot = { ...other, shared: normalizeLease({}) };
  // Puts the selected bot into the list as well, so it is not passed twice.
  const isPracticeOnly = (
    selectedBot: typeof sharedBot | typeof other,
    ...bots: (typeof other)[]
  ) => allBotsUsePractice({ selectedBot, bots: [selectedBot, ...bots] });
  // The shared bot uses `claude`, yet does not count.
  expect(isPracticeOnly(practiceBot, sharedBot)).toBe(true);
  expect(isPracticeOnly(practiceBot, other)).toBe(false);
  // False although the only own bot is on `practice`, because the selected one is shared.
  expect(isPracticeOnly(sharedBot, practiceBot)).toBe(false);
});
