/*
 * Checks which typed spend limits are accepted, and how they are merged with the stored ones into
 * one request.
 */
import { expect, it } from 'vitest';
import type { UsageCaps } from '../../engine/records/providerTypes';
import {
  buildSpendCapsBody,
  isSpendLimitFormValid,
  type SpendLimitForm,
  spendLimitsToForm,
} from './spendLimits';

/**
 * Fields that a case leaves out become empty texts, which mean no limit.
 */
const form = (typed: Partial<SpendLimitForm>) => ({ ...spendLimitsToForm(), ...typed });

// Zero and a decimal comma are accepted. Only dollar amounts may have a fraction: '1.5' fails for
// tokens, while ' 1.5 ' passes for dollars.
it.each([
  [{}, true],
  [{ dailyUsd: '0', monthlyUsd: ' 1.5 ', dailyTokens: '20' }, true],
  [{ dailyUsd: '5,50' }, true],
  [{ dailyUsd: '1,000' }, true],
  [{ dailyTokens: '1.5' }, false],
  [{ dailyUsd: '-1' }, false],
  [{ monthlyUsd: '5 euros' }, false],
])('validates the entered limits %o', (typed, isValid) => {
  expect(isSpendLimitFormValid(form(typed))).toBe(isValid);
});

const caps: UsageCaps = {
  stops: 'unattended',
  savedStops: 'everything',
  server: { dailyUsd: 3, monthlyUsd: 40 },
  bots: { a: { dailyUsd: 1, dailyTokens: 0 }, b: { monthlyUsd: 2 } },
  env: { stops: false, server: [], values: { server: {} } },
  caps: [],
};

// Bot `a` was not edited and is carried over, but its limit of 0 is dropped because it means none.
// The empty texts for `b` remove its stored 2, and `c` is added.
it('saves all edited limits and keeps the others', () => {
  const typed = { bots: { b: form({}), c: form({ dailyUsd: '5,50', dailyTokens: '500' }) } };
  expect(buildSpendCapsBody(caps, 'everything', typed)).toEqual({
    stops: 'everything',
    server: { dailyUsd: 3, monthlyUsd: 40 },
    bots: { a: { dailyUsd: 1 }, b: {}, c: { dailyUsd: 5.5, dailyTokens: 500 } },
  });
});

// `stops` is pinned, so the saved 'everything' is sent and not the 'unattended' passed in.
// `dailyUsd` returns from the shown 9 to the stored 3, while `monthlyUsd` is not pinned and takes
// the typed 50.
it('does not save values that come from the server environment', () => {
  const values = { stops: 'unattended', server: { dailyUsd: 9, dailyTokens: 7 } } as const;
  const pinned = { ...caps, env: { stops: true, server: ['dailyUsd', 'dailyTokens'], values } };
  const server = form({ dailyUsd: '9', dailyTokens: '7', monthlyUsd: '50' });
  expect(buildSpendCapsBody(pinned, 'unattended', { server, bots: {} })).toMatchObject({
    stops: 'everything',
    server: { dailyUsd: 3, monthlyUsd: 50 },
  });
});
