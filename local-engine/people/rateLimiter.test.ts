/*
 * Checks with a hand-driven clock that counting a wrong code stays cheap and that a sender's limit
 * ends in time.
 */
import { expect, test, vi } from 'vitest';
import { RateLimiter } from './rateLimiter';

const MINUTE = 60_000;

test('a wrong code costs the same however many senders are known', () => {
  const now = vi.fn(() => 0);
  const limiter = new RateLimiter({ now });
  const countWork = (sender: string) => {
    now.mockClear();
    limiter.countAttempt('sender', sender);
    return now.mock.calls.length;
  };
  // With one entry known, a new sender costs two clock readings: the oldest entry's age and its
  // own start.
  countWork('192.0.2.1');
  const expected = countWork('192.0.2.2');
  for (let index = 0; index < 1000; index += 1) countWork(`sender ${index}`);
  expect(countWork('192.0.2.3')).toBe(expected);
});

test('the limit of a sender ends after its time, also if the clock was wrong in between', () => {
  let time = 100 * MINUTE;
  const limiter = new RateLimiter({ now: () => time });
  const guess = (sender: string) => {
    limiter.requireBelowLimit('sender', sender);
    for (let count = 0; count < 20; count += 1) limiter.countAttempt('sender', sender);
  };
  guess('first');
  time += 5 * MINUTE;
  guess('second');
  expect(() => guess('first')).toThrow('Too many wrong codes');
  // At minute 103 the second sender's start, 105, lies ahead, so its count begins anew; the first,
  // aged 3, stays blocked.
  time -= 2 * MINUTE;
  guess('second');
  expect(() => guess('first')).toThrow('Too many wrong codes');
  time += 8 * MINUTE;
  guess('first');
  expect(() => guess('second')).toThrow('Too many wrong codes');
});
