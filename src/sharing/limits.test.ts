/*
 * Checks the limit helpers together: merging partial records, formatting amounts, stripping limit
 * wording, reading quota errors and building the invite request. The two fixtures are spread into
 * variants and never changed, so the cases don't depend on their order.
 */
import { expect, it } from 'vitest';
import type { LimitRecord } from '../engine/records/limit';
import {
  buildLimitBody,
  clampStopPct,
  estimateMessages,
  parseCustomMillions,
  type SponsorLimit,
} from './limitSettings';
import { limitFraction, mergeLimits, parseQuotaProtected, retryAfterParts } from './limits';
import { formatLimit, formatTokens, limitRemaining, stripLimitWords } from './limitTexts';

const tokens: LimitRecord = {
  unit: 'tokens',
  unitKnown: true,
  cap: 5e6,
  label: '5M tokens',
  pct: 10,
};
const dollars: LimitRecord = { unit: 'usd', unitKnown: true, cap: 20 };

it('merges new limit data, and drops a label that no longer fits', () => {
  // The unknown "usd" must not replace the known "tokens". The new used amount makes the old 10
  // percent stale, so `pct` disappears, while the label stays because the cap is the same.
  const used = mergeLimits(tokens, { unit: 'usd', unitKnown: false, used: 4e6 });
  expect(used).toEqual({
    unit: 'tokens',
    unitKnown: true,
    cap: 5e6,
    label: '5M tokens',
    used: 4e6,
  });
  expect(mergeLimits(used, { unit: 'tokens', unitKnown: true, cap: 9e6 })).not.toHaveProperty(
    'label',
  );
  // An undefined record is skipped. Two known but different units can't be mixed, so the dollar
  // record replaces the token record whole.
  expect(mergeLimits(tokens, undefined, dollars)).toEqual(dollars);
});

it('formats limits, remaining amounts and token counts', () => {
  // There is no used amount here, so it is derived: 10 percent of 5,000,000 is 500,000.
  expect(formatLimit(tokens)).toBe('500K / 5M tokens');
  expect(formatLimit({ ...dollars, used: 3.456 })).toBe('$3.46 / $20.00');
  expect(formatLimit({ ...dollars, cap: null })).toBe('Unlimited');
  expect(limitRemaining({ ...dollars, used: 25 })).toBe('$0.00');
  // The unit is chosen before rounding, so 999,999 stays in thousands and 999.999 rounds to
  // "1000K".
  expect([1.5e6, 12345, 999_999, 12.4, Number.NaN].map(formatTokens)).toEqual([
    '1.5M',
    '12.35K',
    '1000K',
    '12',
    '0',
  ]);
  expect(limitFraction({ ...dollars, used: 25 })).toBe(1);
  // Without a cap there is no fraction, even though a percentage is given.
  expect(limitFraction({ ...dollars, cap: null, pct: 50 })).toBeNull();
});

// The last row guards the word boundary: "Capital" and "limited" only begin with limit words.
it.each([
  ['With the bot · limit $20', 'With the bot'],
  ['Чат · 5M токенов · безлимитный', 'Чат'],
  ['$20/mo cap', ''],
  ['Capital letters · limited files', 'Capital letters · limited files'],
])('removes the limit from the line "%s"', (line, rest) => {
  expect(stripLimitWords(line)).toBe(rest);
});

it('reads the error of a protected subscription as JSON and as plain text', () => {
  const figures = { stopPct: 70, retryAfterSec: 5400 };
  const json = 'ERR_SPONSOR_QUOTA_PROTECTED {"sponsor_quota_stop_pct":70,"retry_after_sec":5400}';
  expect(parseQuotaProtected(json)).toEqual(figures);
  expect(
    parseQuotaProtected(
      'ERR_SPONSOR_QUOTA_PROTECTED: sponsor_quota_stop_pct=70 retry_after_sec = 5400',
    ),
  ).toEqual(figures);
  expect(parseQuotaProtected('ERR_CAP_EXCEEDED')).toBeNull();
  // Seconds round up to whole minutes, so 61 gives 2.
  expect([61, 3600, 0].map(retryAfterParts)).toEqual([
    { hours: 0, mins: 2 },
    { hours: 1, mins: 0 },
    null,
  ]);
});

it('parses a custom limit, and builds the request with exactly that limit', () => {
  expect(['2,5', '0', '1234567', '1.2345', 'x'].map(parseCustomMillions)).toEqual([
    2_500_000,
    null,
    null,
    null,
    null,
  ]);
  expect([5, 99, 72.4, 'much'].map(clampStopPct)).toEqual([10, 95, 72, 70]);
  // The messages are 1000, 246.9 and 0.02. They round to steps of 100, 10 and 1, and the result is
  // at least 1.
  expect([5_000_000, 1_234_567, 100].map(estimateMessages)).toEqual([1000, 250, 1]);
  const own: SponsorLimit = { preset: 'custom', customMillions: '2', period: 'total', stopPct: 5 };
  const pool = { cap: null, period: 'monthly' } as const;
  expect(buildLimitBody('sponsor', own, pool)).toEqual({
    cap_unit: 'tokens',
    cap_amount: 2_000_000,
    cap_period: 'total',
    sponsor_quota_stop_pct: 10,
  });
  expect(buildLimitBody('sponsor', { ...own, customMillions: '' }, pool)).toBeNull();
  expect(buildLimitBody('pool', own, pool)).toMatchObject({ cap_unit: 'usd', cap_amount: null });
});
