// @vitest-environment jsdom
import { describe, expect, it } from 'vitest';
import { makeBot, makeThread } from '../../../shell/engineState/testEngine';
import { createFinishedBotFinder } from './createFinishedBotFinder';

// All variants share the id `a`, by which the finder matches a bot with its previous state.
describe('a bot counts as finished', () => {
  const idle = makeBot('a');
  const busy = makeBot('a', { busy: true });
  const thread = (isBusy: boolean) => makeBot('a', { tasks: [makeThread('t', { busy: isBusy })] });

  // Each row has the successive lists and the thread ids reported over all of them. In the second
  // row the main thread ends first, but `t` is still busy, so only the third list reports the bot,
  // with `t`.
  it.each([
    ['when its work ends', [[busy], [idle], [idle]], ['a-main']],
    [
      'when the last of its busy threads ends',
      [[{ ...thread(true), busy: true }], [thread(true)], [thread(false)]],
      ['t'],
    ],
    ['not if it was idle from the start', [[idle], [idle]], []],
    ['not if it disappears from the list while busy', [[busy], []], []],
  ])('%s', (_, lists, threads) => {
    // The finder remembers the previous list, so each row needs a new one.
    const findFinishedBots = createFinishedBotFinder();
    expect(lists.flatMap((bots) => findFinishedBots(bots)).map(({ threadId }) => threadId)).toEqual(
      threads,
    );
  });
});
