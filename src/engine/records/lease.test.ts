/*
 * Checks how a raw lease gets its dollar limit, its share and the origin of a pause.
 */
import { expect, it } from 'vitest';
import { normalizeLease } from './lease';

/**
 * Describes the same 20 dollars with 5 used as `budget` below, so every row can share one
 * expectation.
 */
const limit = { cap_unit: 'usd', cap_amount: 20, used_amount: 5, usage_pct: 25 };
const budget = { budget_cap_usd: 20, budget_used_usd: 5, budget_pct: 25 };

it.each([
  ['the limit fields', limit],
  ['the budget fields', budget],
  ['both kinds of fields', { ...limit, ...budget }],
])('reads a dollar limit from %s', (_, raw) => {
  const { limit, share } = normalizeLease(raw);
  expect(limit).toEqual({ unit: 'usd', unitKnown: true, cap: 20, used: 5, pct: 25 });
  expect([share.capUsd, share.usedUsd]).toEqual([20, 5]);
});

it('reads a zero budget as used up, and a token limit without a dollar cap', () => {
  // A cap of 0 is still a budget, so its 100 percent must survive.
  expect(normalizeLease({ budget_cap_usd: 0, budget_pct: 100 }).limit).toMatchObject({ pct: 100 });
  const { limit, share } = normalizeLease({ cap_unit: 'tokens', cap_amount: 1000 });
  expect([limit?.unit, limit?.cap, share.capUsd]).toEqual(['tokens', 1000, undefined]);
});

// Only a pause by the guest counts as their own; a missing name is treated like a pause by the
// owner.
it.each([
  ['guest', true],
  ['owner', false],
  [undefined, false],
])('lets a guest resume after a pause by %s: %s', (paused_by, isOwnPause) => {
  expect(normalizeLease({ status: 'paused', paused_by })).toMatchObject({
    status: 'paused',
    isOwnPause,
  });
});
