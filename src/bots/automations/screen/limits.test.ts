/*
 * Checks when a usage window counts as exhausted, and how plan windows, caps and provider
 * instances merge into one list. The second test feeds all three sources at once, because whether
 * an instance is listed depends on what the other two have already added.
 */
import { expect, it } from 'vitest';
import type {
  PlanUsage,
  ProviderInstance,
  UsageCap,
  UsageWindow,
} from '../../../engine/records/providerTypes';
import { isQuotaExhausted, listLimitReached } from './limits';

/**
 * Builds only the fields that the limits code reads, hence the cast.
 */
const window = (usedPercent: number | null, remainingPercent: number | null, resetsAt = 5) =>
  ({ available: true, usedPercent, remainingPercent, resetsAt }) as UsageWindow;

// Either percentage alone is enough to decide. Two unknown percentages, or no window at all, don't
// count as exhausted.
it.each([
  [window(100, null), true],
  [window(null, 0), true],
  [window(99, 1), false],
  [window(null, null), false],
  [null, false],
])('recognizes whether the quota %j is exhausted: %s', (one, isExhausted) => {
  expect(isQuotaExhausted(one)).toBe(isExhausted);
});

// Account "a" has two exhausted windows, so the later reset, 9, wins. For "b" only the five-hour
// window is exhausted, so its 7 is used and the weekly 9 ignored; its empty name falls back to the
// driver.
it('lists each reached limit once, with its latest reset time', () => {
  const account = { plan: null, error: null, driver: 'claude' };
  const planUsage: PlanUsage = {
    checkedAt: 0,
    accounts: [
      {
        ...account,
        id: 'a',
        name: 'Claude',
        fiveHour: window(100, 0, 5),
        weekly: window(100, 0, 9),
      },
      { ...account, id: 'b', name: '', fiveHour: window(100, 0, 7), weekly: window(5, 95, 9) },
      { ...account, id: 'c', name: 'Free', fiveHour: window(5, 95), weekly: null },
    ],
  };
  const cap = (id: string, values: Partial<UsageCap>) =>
    ({ id, scope: 'server', reached: true, resetsAt: 3, ...values }) as UsageCap;
  const instance = (instanceId: string, displayName: string, reasonCode?: string) =>
    ({ instanceId, displayName, reasonCode }) as ProviderInstance;
  // Instance 1 is dropped because plan "a" already lists "Claude", 3 because 2 has just added
  // "Other", and 4 because it has no reason code.
  const limits = listLimitReached(
    planUsage,
    [cap('day', {}), cap('bot', { scope: 'bot', botId: 'm' }), cap('fine', { reached: false })],
    [
      instance('1', 'Claude', 'RATE_LIMIT'),
      instance('2', 'Other', 'quota_used'),
      instance('3', 'Other', 'limit'),
      instance('4', 'Ready'),
    ],
  );
  expect(limits.map(({ id, provider, resetsAt }) => [id, provider, resetsAt])).toEqual([
    ['plan:a', 'Claude', 9],
    ['plan:b', 'claude', 7],
    ['cap:day', 'server', 3],
    ['cap:bot', 'm', 3],
    ['instance:2', 'Other', null],
  ]);
});
