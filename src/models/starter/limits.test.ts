/*
 * Checks that limits outside their bounds are replaced one by one by the defaults, and that the
 * account limit is raised to the anonymous one if it is lower.
 */
import { beforeEach, expect, it } from 'vitest';
import { normalizeStarterLimits, STARTER_LIMITS, setStarterLimits } from './limits';

beforeEach(() => setStarterLimits(STARTER_LIMITS));

it.each([
  [
    { anonLimit: 30, accountLimit: 10 },
    { anonLimit: 30, accountLimit: 30 },
  ],
  [{ anonLimit: 2.5, dailyLimit: 0, accountLimit: 100_001 }, {}],
  [{ anonCostCapUsd: 0, accountCostCapUsd: 1000.01 }, { anonCostCapUsd: 0 }],
  ['limits', {}],
])('accepts only limits within their bounds: %j', (sent, expected) => {
  expect(normalizeStarterLimits(sent)).toEqual({ ...STARTER_LIMITS, ...expected });
});
