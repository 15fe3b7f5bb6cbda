/*
 * Checks how names map to a provider family and which usage window is picked for a model or across
 * all accounts. The small builders create accounts that differ only in their windows, so each case
 * shows just the values that decide it.
 */
import { describe, expect, it } from 'vitest';
import type { PlanUsageAccount, UsageWindow } from '../../engine/records/providerTypes';
import { highestWeeklyUsage, pickPlanWindow, providerFamilyOf } from './planWindows';

const used = (usedPercent: number | null, more: Partial<UsageWindow> = {}): UsageWindow => ({
  available: true,
  usedPercent,
  remainingPercent: null,
  resetsAt: null,
  ...more,
});
/**
 * The driver puts each account in the `claude` family, like the model in `active`. Accounts named
 * `a` or `b` therefore match by family, and only one with the id `claude-9` matches directly.
 */
const account = (id: string, weekly: UsageWindow | null, fiveHour: UsageWindow | null = null) => ({
  id,
  name: id,
  driver: 'claudeAgent',
  plan: null,
  error: null,
  weekly,
  fiveHour,
});
const usageOf = (...accounts: PlanUsageAccount[]) => ({ checkedAt: 1, accounts });
const active = { instanceId: 'claude-9', driverKind: 'claudeAgent', displayName: null };

// The patterns depend on word boundaries: `egpt` does not match but `my-gpt` does, and `xaiApi`
// fails where `XAI` succeeds. A known family in a later name wins over an unknown first name.
// Without any match, the first name that is not blank is returned trimmed and in lower case.
it.each([
  [['antigravityAgent'], 'gemini'],
  [['egpt', 'my-gpt'], 'openai'],
  [['xaiApi', 'XAI'], 'grok'],
  [['maxaille'], 'maxaille'],
  [[' ', null, 'Own Server '], 'own server'],
  [['Own', 'claude'], 'claude'],
  [[''], null],
])('finds the provider family of %j', (names, family) => {
  expect(providerFamilyOf(...names)).toBe(family);
});

// The kind of window decides before the percentage, so 40% of a week wins over 95% of five hours.
// An account with the model's own id excludes the others, even if they are fuller.
describe('the usage window of the current model', () => {
  it.each<[string, PlanUsageAccount[], object]>([
    [
      'a weekly window before a five-hour window',
      [account('a', null, used(95)), account('b', used(40))],
      { window: 'weekly', usedPercent: 40 },
    ],
    [
      'the weekly window with the highest usage',
      [account('a', used(40)), account('b', used(80))],
      { label: 'b', usedPercent: 80 },
    ],
    [
      'the first account if the usage is equal',
      [account('a', used(60)), account('b', used(60))],
      { label: 'a' },
    ],
    [
      'only the account of the model if it is listed',
      [account('a', used(90)), account('claude-9', used(10))],
      { usedPercent: 10 },
    ],
    [
      'the used percentage is calculated from the remaining one',
      [account('a', used(null, { remainingPercent: 25 }))],
      { usedPercent: 75 },
    ],
    [
      'the usage bar is limited to 100 percent',
      [account('a', used(120))],
      { usedPercent: 120, clamped: 100 },
    ],
    [
      'an unavailable window is ignored',
      [account('a', used(50, { available: false }))],
      { kind: 'unreported', label: 'Claude' },
    ],
    ['unreported without any account', [], { kind: 'unreported', account: null, label: 'Claude' }],
  ])('is selected correctly: %s', (_case, accounts, expected) => {
    // Compares only the listed fields, so each case can leave out the parts of the pick that it
    // does not test.
    expect(pickPlanWindow(usageOf(...accounts), active)).toMatchObject(expected);
  });
});

// The five-hour usage of 99 is ignored in both the maximum and the count, which leaves 40 and 70
// from two accounts. If no account has a weekly value, the result is null instead of a zero.
it('finds the highest weekly usage of all accounts', () => {
  const accounts = [account('a', used(40)), account('b', null, used(99)), account('c', used(70))];
  expect(highestWeeklyUsage(usageOf(...accounts))).toMatchObject({ usedPercent: 70, accounts: 2 });
  expect(highestWeeklyUsage(usageOf(account('b', null, used(99))))).toBeNull();
});
