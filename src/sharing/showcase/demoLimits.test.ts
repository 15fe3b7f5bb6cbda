// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { EngineError } from '../../engine/errors';
import { demoLimitInfo, nextUtcMidnight, timeUntil } from './demoLimits';

/**
 * Noon UTC on 5 May 2030, because months count from zero. The next UTC midnight is therefore 12
 * hours away, which the HTTP_429 row expects.
 */
const now = Date.UTC(2030, 4, 5, 12);
const minutes = (count: number) => now + count * 60_000;

// The first two rows share a code and differ only in the wait: 5 minutes keeps ERR_RATE_LIMITED,
// 120 minutes turns it into ERR_DEMO_IP_LIMIT.
it.each([
  ['ERR_RATE_LIMITED', 429, minutes(5), 'in 5 min', 'ERR_RATE_LIMITED'],
  ['ERR_RATE_LIMITED', 429, minutes(120), 'in 2 h 0 min', 'ERR_DEMO_IP_LIMIT'],
  ['HTTP_429', 429, null, 'in 12 h 0 min', 'ERR_DEMO_IP_LIMIT'],
  ['ERR_DEMO_IP_LIMIT', 429, minutes(5), 'in 5 min', 'ERR_DEMO_IP_LIMIT'],
  ['ERR_DEMO_DAILY_CAP', 429, null, 'demo limit for this bot', 'ERR_DEMO_DAILY_CAP'],
  ['ERR_UPSTREAM_UNAVAILABLE', 503, null, 'busy', 'ERR_UPSTREAM_UNAVAILABLE'],
])(
  'explains the demo limit %s (%i) with the retry time %s',
  (code, status, retryAt, text, shown) => {
    const info = demoLimitInfo(new EngineError(code, status, code, false, retryAt), now);
    expect(info.code).toBe(shown);
    expect(info.text).toContain(text);
  },
);

it('resets the free demos at midnight UTC', () => {
  const midnight = Date.UTC(2030, 4, 6);
  expect(nextUtcMidnight(midnight - 1)).toBe(midnight);
  expect(nextUtcMidnight(midnight)).toBe(midnight + 86_400_000);
});

// A past time counts as 1 second, and 61 seconds round up to 2 minutes. For 7199, the remaining
// 3599 seconds would round up to 60 minutes, so they are capped at 59.
it.each([
  [-5, '1 s'],
  [30, '30 s'],
  [61, '2 min'],
  [3600, '1 h 0 min'],
  [7199, '1 h 59 min'],
])('formats a wait of %i seconds as %s', (seconds, left) => {
  // Local time, because timeUntil compares local calendar days.
  const now = new Date(2030, 4, 5, 12, 0).getTime();
  expect(timeUntil(now + seconds * 1000, now).left).toBe(left);
  expect(timeUntil(now + 86_400_000, now).when).toMatch(/05.*06|06.*05/);
});
