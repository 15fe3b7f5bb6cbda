/*
 * Pins down which errors mean that the engine has no follow-up queue, and how the retry delay
 * grows.
 */
import { expect, it } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { getRetryDelay, isFollowUpUnsupported } from './failedSends';

it.each([
  [new EngineError('', 404), true],
  [new EngineError('', 405), true],
  [new EngineError('unknown field: follow-up', 400), true],
  [new EngineError('followUp is not supported', 400), true],
  [new EngineError('text is missing', 400), false],
  [new EngineError('This bot does not exist.', 404, 'bot_not_found'), false],
  [new EngineError('This thread does not exist.', 404, 'thread_not_found'), false],
  [new TypeError('follow up'), false],
])('%s means that the engine has no queue: %s', (error, expected) => {
  expect(isFollowUpUnsupported(error)).toBe(expected);
});

it('increases the retry delay after each failure, up to 30 seconds', () => {
  // Failure 5 gives 1000 * 2 ** 4 = 16,000 ms. Failure 6 would give 32,000 and is cut to 30,000.
  expect([1, 2, 5, 6, 60].map(getRetryDelay)).toEqual([1000, 2000, 16_000, 30_000, 30_000]);
});
