import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { ModelError } from './modelErrors';
import { secondsUntilRetry } from './retry';

const refusal = (statusCode: number | undefined, responseBody = '', after?: string) =>
  new APICallError({
    message: 'No',
    url: '',
    requestBodyValues: {},
    ...(statusCode && { statusCode }),
    responseBody,
    ...(after && { responseHeaders: { 'retry-after': after } }),
  });
const dropped = (code: string) =>
  new APICallError({
    message: 'Cannot connect to API',
    url: '',
    requestBodyValues: {},
    cause: { code },
  });

test.each([
  ['names its wait', refusal(429, '', '7'), 7, 7],
  ['names it in words', refusal(429, 'Rate limit reached. Please try again in 1.2s.'), 2, 2],
  ['names it as a field', refusal(429, '{"retryDelay": "12.5s"}'), 13, 13],
  ['is overloaded', refusal(529), 2, 8],
  ['says so within its stream', { type: 'overloaded_error', message: 'Overloaded' }, 2, 8],
  ['has a fault of its own', refusal(500), 2, null],
  ['breaks the line', dropped('UND_ERR_SOCKET'), 2, null],
  ['is not there', dropped('ECONNREFUSED'), null, null],
  ['wants to be paid', refusal(429, '{"code":"insufficient_quota"}', '7'), null, null],
  ['finds the request wrong', refusal(400), null, null],
  [
    'says so within its stream too',
    { type: 'invalid_request_error', message: 'Too long' },
    null,
    null,
  ],
  ['was silent', Object.assign(new Error('x'), { cause: new ModelError('Silent') }), null, null],
])('calculates the delay before a retry when the server %s', (_, error, first, third) => {
  expect(secondsUntilRetry(error, 1)).toBe(first);
  expect(secondsUntilRetry(error, 3)).toBe(third);
});
