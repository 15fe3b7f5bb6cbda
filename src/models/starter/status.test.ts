// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { STARTER_LIMITS, setStarterLimits } from './limits';
import {
  isStarterBlocked,
  isStarterCostCapReached,
  loadStarterStatus,
  parseStarterStatus,
  starterPhase,
  usedPercent,
} from './status';

// The parser fills missing quota fields from the current limits, so expected values such as the
// daily limit of 20 and the cost cap of 0.5 depend on this reset.
beforeEach(() => setStarterLimits(STARTER_LIMITS));

const account = { tier: 'free_account', limit: 100 };

// A use of 120 is capped at the limit of 100 and leaves 0. A cost of 0.5 completes an account
// although 100 messages remain, while an anonymous user stays in `anon` even with the daily
// messages and the cost used up. The limit `'20'` is text, not a number, so the whole quota is
// refused.
it.each([
  [{ ...account, used: 120 }, 'complete', { used: 100, remaining: 0 }],
  [{ ...account, used: 60 }, 'account', { remaining: 40, dailyLimit: 20, costCapUsd: 0.5 }],
  [{ ...account, dailyUsed: 20 }, 'daily_limit', { dailyRemaining: 0 }],
  [{ ...account, costUsedUsd: 0.5 }, 'complete', { remaining: 100 }],
  [{ tier: 'anon', limit: 20, remaining: 0 }, 'anon_exhausted', { dailyRemaining: 20 }],
  [{ tier: 'anon', limit: 20, dailyUsed: 20, costUsedUsd: 9 }, 'anon', { remaining: 20 }],
  [{ tier: 'byo', limit: 0 }, 'off', {}],
  [{ tier: 'pro', limit: 5 }, 'unavailable', { reason: 'unsupported' }],
  [{ tier: 'anon', limit: '20' }, 'unavailable', { reason: 'unsupported' }],
])('reads the quota %j as the phase %s', (quota, phase, expected) => {
  const status = parseStarterStatus({ quota });
  expect(starterPhase(status)).toBe(phase);
  expect(status).toMatchObject(expected);
});

// 12 of 30 is 40 percent, and 130 of 100 is capped at 100. A limit of 0 gives null, which avoids a
// division by zero, and `byo` gives null because its messages are not counted.
it.each([
  [{ tier: 'anon', used: 12, limit: 30 }, 40],
  [{ tier: 'free_account', used: 130, limit: 100 }, 100],
  [{ tier: 'anon', used: 0, limit: 0 }, null],
  [{ tier: 'byo', used: 12, limit: 30 }, null],
  [{}, null],
])('calculates the used percentage of %j', (quota, percent) => {
  expect(usedPercent(parseStarterStatus({ quota }))).toBe(percent);
});

it('blocks only conversations that use the exhausted free model', () => {
  // Without a `quota` record the parser reads the fields from the body itself. The sent
  // `instanceId` replaces the default one, so only `free` is blocked.
  const used = parseStarterStatus({ tier: 'anon', limit: 20, remaining: 0, instanceId: 'free' });
  expect(isStarterBlocked(used, 'free')).toBe(true);
  expect(isStarterBlocked(used, 'claude')).toBe(false);
  expect(isStarterBlocked(parseStarterStatus({}), 'tolva-starter')).toBe(false);
  const spent = { ...account, costUsedUsd: 0.5 };
  expect(isStarterCostCapReached(parseStarterStatus(spent))).toBe(true);
  // With 100 of 100 messages used, nothing remains, so the cost limit is no longer what stopped
  // the user first.
  expect(isStarterCostCapReached(parseStarterStatus({ ...spent, used: 100 }))).toBe(false);
});

// A 500 is `unavailable` even with a valid quota, because the body is parsed only if the answer is
// ok. The HTML page arrives with status 200 but holds no tier, so it is `unsupported`.
it.each([
  [503, {}, 'accounting_unavailable'],
  [500, { tier: 'anon', limit: 20 }, 'unavailable'],
  [200, '<html>', 'unsupported'],
])('reports status %i with %j as %s', async (status, body, reason) => {
  stubFetch({ status, body });
  expect(await loadStarterStatus()).toMatchObject({ available: false, reason });
});

// `free_account` is not a plan name and is mapped to `starter_account`. A plan that is sent wins
// over the tier, so `byo` sets the AI mode although the tier is `anon`. The unknown status `odd`
// falls back to `active`.
it.each([
  ['free_account', {}, { plan: 'starter_account', aiMode: 'starter', cloudComputer: 'none' }],
  ['full_29', { cloudComputer: 'eligible' }, { plan: 'full_29', aiMode: 'managed' }],
  ['anon', { plan: 'byo', accountId: ' a ', status: 'odd' }, { aiMode: 'byo', accountId: 'a' }],
])('reads the entitlement of the tier %s with %j', (tier, entitlement, expected) => {
  const status = parseStarterStatus({ quota: { tier, limit: 1 }, entitlement });
  expect(status.entitlement).toMatchObject({ status: 'active', ...expected });
});
