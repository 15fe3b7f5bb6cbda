/*
 * Tests two pure rules with tables: when a rejected request may trigger a recheck, and which
 * errors count as offline.
 */
import { expect, it } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { isOfflineError, reconnectGuardDelay } from './sessionRules';

it.each([
  ['a delay if the last check was 1.2 s ago', 'connected', 1200, false, 3850],
  ['none if a check is already planned', 'connected', 1200, true, null],
  ['none if the last check was 6 s ago', 'connected', 6000, false, null],
  ['none if the page is not connected', 'cloud_cabinet', 1200, false, null],
] as const)(
  'plans the session check after a rejected request: %s',
  (_, phase, since, isPlanned, delay) => {
    // With 1200 ms gone, 3800 ms of the guard remain, and the margin of 50 gives 3850.
    expect(reconnectGuardDelay(phase, 10_000, 10_000 + since, isPlanned)).toBe(delay);
  },
);

it.each([
  [new EngineError('', 0), true],
  [new EngineError('', 503), true],
  [new EngineError('', 500), false],
  [new EngineError('', 500, undefined, true), true],
  [new EngineError('', 404), false],
  [new TypeError('Failed to fetch'), true],
  [new DOMException('', 'TimeoutError'), true],
  [new Error('a fault of our own'), false],
])('recognises offline errors, case %#: %s', (error, expected) => {
  // Passing false keeps navigator.onLine out of the result, so the error alone decides.
  expect(isOfflineError(error, false)).toBe(expected);
});
