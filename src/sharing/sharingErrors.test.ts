/*
 * Checks that sharingErrorInfo gives a code, a text and an action for an EngineError, a bare code
 * string and an unrelated exception.
 */
import { expect, it } from 'vitest';
import { EngineError } from '../engine/errors';
import { sharingErrorInfo } from './sharingErrors';

// 'constructor' exists on every plain object, so that row proves that inherited keys are not taken
// for table entries.
it.each([
  [new EngineError('', 200, 'ERR_INVITE_PAUSED'), 'ERR_INVITE_PAUSED', 'paused'],
  ['HTTP_404', 'HTTP_404', 'retry'],
  ['HTTP_503', 'HTTP_503', 'retry'],
  ['HTTP_403', 'HTTP_403', null],
  ['constructor', 'constructor', 'retry'],
  [new TypeError('a fault of our own'), 'ERR_UPSTREAM_UNAVAILABLE', 'retry'],
])('suggests the right action for the error %s', (failure, code, action) => {
  const info = sharingErrorInfo(failure);
  expect(info).toMatchObject({ code, action });
  expect(info.text.length).toBeGreaterThan(10);
});
