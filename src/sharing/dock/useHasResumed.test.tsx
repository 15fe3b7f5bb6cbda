/*
 * Replays sequences of renders against a single mounted hook and compares its answer after each
 * one. The hook remembers the terms from the moment a bot was blocked, so a later moment depends
 * on the earlier ones.
 */
import { renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useHasResumed } from './useHasResumed';

type Moment = [botId: string, terms: string, isStopped: boolean, isBusy: boolean, isBack: boolean];

// In the first case the terms change to "more" while the bot is still stopped. The remembered
// "used up" must survive that, or the third moment would see no difference.
it.each<[string, Moment[]]>([
  [
    'after the owner has raised the limit, until the guest continues',
    [
      ['a', 'used up', true, false, false],
      ['a', 'more', true, false, false],
      ['a', 'more', false, false, true],
      ['a', 'more', false, true, false],
      ['a', 'more', false, false, false],
    ],
  ],
  [
    'only for the blocked bot, also after a visit to another bot',
    [
      ['a', 'used up', true, false, false],
      ['b', 'fine', false, false, false],
      ['a', 'more', false, false, true],
    ],
  ],
  [
    'not if the limit has not changed',
    [
      ['a', 'used up', true, false, false],
      ['a', 'used up', false, false, false],
    ],
  ],
])('reports that a shared bot is available again: %s', (_, moments) => {
  const { result, rerender } = renderHook(
    ([botId, terms, isStopped, isBusy]: Moment) => useHasResumed(botId, terms, isStopped, isBusy),
    { initialProps: moments[0] as Moment },
  );
  // The first moment is rendered twice, once on mounting and once here, with the same values.
  const seen = moments.map((moment) => {
    rerender(moment);
    return result.current;
  });
  expect(seen).toEqual(moments.map(([, , , , isBack]) => isBack));
});
