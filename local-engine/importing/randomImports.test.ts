import { expect, test } from 'vitest';
import { findImportFault } from './testRandomImports';

/** To play many others, set the first seed and their number. Each takes about two seconds. */
const { TOLVA_SEED = '1', TOLVA_LIVES = '5' } = process.env;
const STEPS = 24;

const seeds = Array.from({ length: Number(TOLVA_LIVES) }, (_, index) => Number(TOLVA_SEED) + index);

test.each(seeds)('random imports %i: nothing is lost, doubled or revived', async (seed) => {
  const story = await findImportFault(seed, STEPS);
  expect(story, story ?? '').toBeNull();
});
