import { renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useHasResumed } from './useHasResumed';

type Moment = [botId: string, terms: string, isStopped: boolean, isBusy: boolean, isBack: boolean];

it.each<[string, Moment[]]>([
  [
    'once the owner has given more, until the guest goes on',
    [
      ['a', 'used up', true, false, false],
      ['a', 'more', true, false, false],
      ['a', 'more', false, false, true],
      ['a', 'more', false, true, false],
      ['a', 'more', false, false, false],
    ],
  ],
  [
    'not of another bot, but of this one when the guest comes back to it',
    [
      ['a', 'used up', true, false, false],
      ['b', 'fine', false, false, false],
      ['a', 'more', false, false, true],
    ],
  ],
  [
    'not where only the refusal has gone',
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
  const seen = moments.map((moment) => {
    rerender(moment);
    return result.current;
  });
  expect(seen).toEqual(moments.map(([, , , , isBack]) => isBack));
});
