import { describe, expect, it } from 'vitest';
import type { PlanUsageAccount, UsageWindow } from '../../engine/records/providerTypes';
import { highestWeeklyUsage, pickPlanWindow } from './planWindows';
import { providerFamilyOf } from './providerFamilies';

const used = (usedPercent: number | null, more: Partial<UsageWindow> = {}): UsageWindow => ({
  available: true,
  usedPercent,
  remainingPercent: null,
  resetsAt: null,
  ...more,
});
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

describe('the usage window of the current model', () => {
  it.each<[string, PlanUsageAccount[], object]>([
    [
      'a week before five hours',
      [account('a', null, used(95)), account('b', used(40))],
      { window: 'weekly', usedPercent: 40 },
    ],
    [
      'the fuller week',
      [account('a', used(40)), account('b', used(80))],
      { label: 'b', usedPercent: 80 },
    ],
    ['the first of equals', [account('a', used(60)), account('b', used(60))], { label: 'a' }],
    [
      'its own account alone',
      [account('a', used(90)), account('claude-9', used(10))],
      { usedPercent: 10 },
    ],
    [
      'what is left, turned round',
      [account('a', used(null, { remainingPercent: 25 }))],
      { usedPercent: 75 },
    ],
    [
      'a full bar for more than everything',
      [account('a', used(120))],
      { usedPercent: 120, clamped: 100 },
    ],
    [
      'no closed window',
      [account('a', used(50, { available: false }))],
      { kind: 'unreported', label: 'Claude' },
    ],
    ['no account at all', [], { kind: 'unreported', account: null, label: 'Claude' }],
  ])('is %s', (_case, accounts, expected) => {
    expect(pickPlanWindow(usageOf(...accounts), active)).toMatchObject(expected);
  });
});

it('finds the highest weekly usage of all accounts', () => {
  const accounts = [account('a', used(40)), account('b', null, used(99)), account('c', used(70))];
  expect(highestWeeklyUsage(usageOf(...accounts))).toMatchObject({ usedPercent: 70, accounts: 2 });
  expect(highestWeeklyUsage(usageOf(account('b', null, used(99))))).toBeNull();
});
