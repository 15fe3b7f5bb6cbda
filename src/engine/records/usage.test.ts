/*
 * Checks the normalizers that turn untyped engine answers into records for usage, spending caps,
 * subscription windows and workspace limits. Most tests pass a deliberately incomplete or wrongly
 * typed answer and compare the result with the fallback. Where a missing key must differ from a
 * key that holds undefined, they use toStrictEqual, because toMatchObject and toEqual would not
 * notice the difference.
 */
import { describe, expect, it, vi } from 'vitest';
import { SERVER_LIMIT_DEFAULTS } from './serverLimitDefaults';
import {
  defaultServerLimits,
  normalizePlanUsage,
  normalizeServerLimits,
  normalizeUsageCaps,
  normalizeUsageGroup,
  normalizeUsageReport,
  normalizeUsageWindow,
} from './usage';

// The cached count exceeds the input here, so the uncached part is held at 0: max(0, 100 - 150) +
// 10 = 10. Without that floor the sum would be -40. A barTokens value that was sent replaces the
// calculation.
it('counts cached tokens only once', () => {
  const sent = { input: 100, cachedInput: 150, output: 10 };
  expect(normalizeUsageGroup(sent)).toMatchObject({ barTokens: 10, costUsd: null });
  expect(normalizeUsageGroup({ ...sent, barTokens: 3 }).barTokens).toBe(3);
});

it('reads a usage report with the requested grouping', () => {
  // A null entry in groups is not dropped. It becomes a group with an empty key and zero counts.
  const report = normalizeUsageReport({ groups: [null], billing: { currency: 'EUR' } }, 'model');
  expect(report).toMatchObject({ groupBy: 'model', billing: { currency: 'EUR' } });
  expect(report.groups).toMatchObject([{ key: '', label: 'Untitled', turns: 0 }]);
  expect(normalizeUsageReport(null, 'bot').billing).toBeNull();
});

it('reads the usage caps and those fixed by the server environment', () => {
  const caps = normalizeUsageCaps({
    stops: 'everything',
    savedStops: 'all',
    server: { dailyUsd: 0, monthlyUsd: '5' },
    bots: { b1: { dailyTokens: 7 }, b2: null },
    env: { stops: true, server: ['dailyUsd'], values: { stops: 'never', server: { dailyUsd: 2 } } },
    caps: [{ id: 'c', scope: 'bot', botId: 'b1', unit: 'TOKENS', period: 'month' }],
  });
  // The words must match exactly: 'all' is not a stop rule and becomes 'unattended', and 'TOKENS'
  // in capitals becomes 'usd'.
  expect(caps).toMatchObject({
    stops: 'everything',
    savedStops: 'unattended',
    caps: [{ id: 'c', scope: 'bot', botId: 'b1', unit: 'usd', period: 'month' }],
  });
  // A limit of 0 is kept as a real limit, while the text '5' leaves no key at all.
  expect(caps.server).toStrictEqual({ dailyUsd: 0 });
  expect(caps.bots).toStrictEqual({ b1: { dailyTokens: 7 }, b2: {} });
  // The pinned rule 'never' is unknown, so the key stops must be absent from values. It does not
  // fall back to 'unattended' as the saved rule does.
  expect(caps.env).toStrictEqual({
    stops: true,
    server: ['dailyUsd'],
    values: { server: { dailyUsd: 2 } },
  });
});

describe('the usage window of a subscription', () => {
  // A used percentage alone makes a window available, but an explicit false overrides it. A reset
  // time alone keeps the window, yet marks it as unavailable.
  it.each<[string, object, object | null]>([
    ['null without any values', {}, null],
    [
      'available with a used percentage',
      { usedPercent: 40 },
      { available: true, usedPercent: 40, remainingPercent: null },
    ],
    [
      'unavailable with a used percentage',
      { available: false, usedPercent: 40 },
      { available: false, usedPercent: 40 },
    ],
    ['available without a percentage', { available: true }, { available: true, usedPercent: null }],
    [
      'unavailable with only a reset time',
      { resetsAt: '1970-01-01T00:00:01Z' },
      { available: false, resetsAt: 1000 },
    ],
  ])('reads its state: %s', (_case, sent, expected) => {
    const window = normalizeUsageWindow(sent);
    if (expected) expect(window).toMatchObject(expected);
    else expect(window).toBeNull();
  });
});

describe('subscription accounts', () => {
  it.each<[string, object, string | null]>([
    ['works', { ok: true, error: '' }, null],
    ['fails without a message', { ok: false }, 'Subscription windows are currently unavailable'],
    ['has an error message', { error: 'Sign in' }, 'Sign in'],
  ])('reads the error of an account that %s', (_case, fields, error) => {
    // The second account has no instanceId and must disappear. The expected array has one element,
    // and toMatchObject also compares the length of arrays.
    const answer = { providers: [], accounts: [{ instanceId: 'a', ...fields }, { name: 'lost' }] };
    expect(normalizePlanUsage(answer).accounts).toMatchObject([{ id: 'a', name: 'a', error }]);
  });

  it('uses the check time of the engine, or else the current time', () => {
    // A fixed clock makes the last fallback recognizable: 777 can come from neither of the sent
    // times.
    vi.spyOn(Date, 'now').mockReturnValue(777);
    const checkedAt = (answer: object) => normalizePlanUsage(answer).checkedAt;
    // One second after the epoch is 1000 ms. This shows that a readable fetchedAt wins over
    // checkedAt, which is used once fetchedAt cannot be parsed.
    expect(checkedAt({ fetchedAt: '1970-01-01T00:00:01Z', checkedAt: 5 })).toBe(1000);
    expect(checkedAt({ fetchedAt: 'soon', checkedAt: 5 })).toBe(5);
    expect(checkedAt({ checkedAt: '5' })).toBe(777);
  });
});

describe('the limits of the workspace', () => {
  const names = Object.keys(SERVER_LIMIT_DEFAULTS);

  it.each<[string, unknown, number | undefined]>([
    ['digits as text', ' 25 ', 25],
    ['zero', 0, undefined],
    ['a fraction', 1.5, undefined],
    ['a number that is too large', 2 ** 60, undefined],
    ['a text in exponent notation', '1e3', undefined],
  ])('accepts only a positive whole number: %s', (_case, maxBots, expected) => {
    // The limit stands beside an empty limits record, and that is enough for a result. An answer
    // with nothing but an unknown limit gives undefined, as the last test shows.
    const limits = normalizeServerLimits({ limits: {}, maxBots });
    expect(limits?.config).toEqual({ ...SERVER_LIMIT_DEFAULTS, maxBots: expected ?? 500 });
    // The order counts too, since toEqual compares arrays by position: defaulted must follow the
    // key order of SERVER_LIMIT_DEFAULTS.
    expect(limits?.defaulted).toEqual(expected ? names.filter((n) => n !== 'maxBots') : names);
  });

  it('are undefined when the engine sends none', () => {
    expect(normalizeServerLimits({ limits: { other: 1 } })).toBeUndefined();
    expect(defaultServerLimits()).toEqual({ config: SERVER_LIMIT_DEFAULTS, defaulted: names });
  });
});
