import { expect, test } from 'vitest';
import { findFault } from './testRandomConversation';

/** To play many others, set the first seed and their number. Each takes about a second. */
const { TOLVA_SEED = '1', TOLVA_CONVERSATIONS = '8' } = process.env;
const STEPS = 40;

const seeds = Array.from(
  { length: Number(TOLVA_CONVERSATIONS) },
  (_, index) => Number(TOLVA_SEED) + index,
);

test.each(seeds)('random conversation %i: nothing is refused or done twice', async (seed) => {
  const story = await findFault(seed, STEPS);
  expect(story, story ?? '').toBeNull();
});
