/*
 * Checks how error lines are sorted into sign-in and quota problems, and how a reset time is found
 * in them and shortened. The order of the checks matters, because many lines contain words of both
 * kinds.
 */
import { expect, it } from 'vitest';
import { isAuthErrorLine, isAuthNotice, isQuotaErrorLine, isQuotaNotice } from './errorLines';
import { extractResetTime, localizeTimeUnits } from './resetTime';

// The second row names no cause, and a failed turn without a word about limits counts as a sign-in
// error. In the third row 429 also matches the quota pattern, but the expired token wins.
it.each<[string, 'auth' | 'quota' | 'neither']>([
  ['[digest] turn failed: rate limit', 'quota'],
  ['[digest] codex turn failed: exit 1', 'auth'],
  ['[digest] turn failed: 429, token expired', 'auth'],
  ['Error: you are not logged in. Please sign in again.', 'auth'],
  ['Error: You’ve hit your 5-hour limit, resets at 10:00', 'quota'],
  ['notice: RESOURCE_EXHAUSTED', 'quota'],
  ['error: starter_daily limit reached', 'neither'],
  ['error: limit reached ERR_SPONSOR_QUOTA_PROTECTED', 'neither'],
  ['error: file not found', 'neither'],
  ['error: corporate limits', 'neither'],
])('classifies "%s" as %s', (line, kind) => {
  expect(isAuthErrorLine(line)).toBe(kind === 'auth');
  expect(isAuthNotice(line)).toBe(kind === 'auth');
  expect(isQuotaNotice(line)).toBe(kind === 'quota');
});

// The length is measured after trimming, so the first text passes with 404 characters, of which
// 400 count. The prefix is needed only for a notice, not for an error line.
it('recognizes a notice only by its prefix and a limited length', () => {
  const long = (start: string, length: number) => start.padEnd(length, '.');
  expect(isQuotaNotice(`  ${long('error: quota', 400)}  `)).toBe(true);
  expect(isQuotaNotice(long('error: quota', 401))).toBe(false);
  expect(isAuthNotice(long('error: signed out', 301))).toBe(false);
  expect(isQuotaNotice('My quota is used up')).toBe(false);
  expect(isQuotaErrorLine('My quota is used up')).toBe(true);
});

// Seconds from a minute upwards are rounded up to whole minutes: 90 gives 2 m, and 3599 gives 60
// minutes, written as 1 h 0 m. A wait of 0 gives no time, and the m of months must not be read as
// minutes.
it.each([
  ['Rate limit. Try again in 1h30m.', '1 h 30 m'],
  ['Quota resets in 2 hours, 5 minutes, and then continues', '2 hours, 5 minutes'],
  ['Quota resets in 5 months', null],
  ['limit reached, resets at 10:00 today', '10:00'],
  ['limit reached, resets at 3:00 PM', '3:00 PM'],
  ['Usage limit, available again on 2026-03-01T10:00:00Z', '2026-03-01T10:00:00Z'],
  ['429 {"retry-after": 45}', '45 s'],
  ['429 retry-after: 90', '2 m'],
  ['429 retry_after=3599', '1 h 0 m'],
  ['429 Retry-After: 7200', '2 h 0 m'],
  ['429 retry after 0', null],
  ['Wait, then again in five minutes', null],
])('finds the reset time in %s', (line, time) => {
  expect(extractResetTime(line)).toBe(time);
});

// English units are shortened too, and months stays as it is in spite of its first letter.
it('translates time units', () => {
  expect(localizeTimeUnits('1 h 30 m, 2Days, 3 months', 'ru')).toBe('1 ч 30 мин, 2 дн, 3 months');
  expect(localizeTimeUnits('5 hours 10 secs', 'en')).toBe('5 h 10 s');
});
