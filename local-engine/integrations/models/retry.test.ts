/*
 * Checks how long `secondsUntilRetry` waits before a first and a third retry. Two helpers build
 * the errors of a provider, one from a status code, body and header, the other from the code of a
 * failed connection. Each row of the table pairs an error with the delays expected for both
 * attempts, where null means that no retry follows.
 */
import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { ModelError } from './modelErrors';
import { toRefusal } from './refusalInStream';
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
/**
 * Has no status code, so the code in `cause` has to tell a broken connection from a refused one.
 */
const dropped = (code: string) =>
  new APICallError({
    message: 'Cannot connect to API',
    url: '',
    requestBodyValues: {},
    cause: { code },
  });

test.each([
  ['sends a Retry-After header', refusal(429, '', '7'), 7, 7],
  [
    'names the delay in its error message',
    refusal(429, 'Rate limit reached. Please try again in 1.2s.'),
    2,
    2,
  ],
  ['names the delay in a field', refusal(429, '{"retryDelay": "12.5s"}'), 13, 13],
  ['is overloaded', refusal(529), 2, 8],
  [
    'reports an overload within its stream',
    toRefusal({ type: 'overloaded_error', message: 'Overloaded' }, {}),
    2,
    8,
  ],
  ['has an internal error', refusal(500), 2, null],
  ['drops the connection', dropped('UND_ERR_SOCKET'), 2, null],
  ['cannot be reached', dropped('ECONNREFUSED'), null, null],
  [
    'reports that the quota is used up',
    refusal(429, '{"code":"insufficient_quota"}', '7'),
    null,
    null,
  ],
  ['rejects the request', refusal(400), null, null],
  [
    'rejects the request within its stream',
    toRefusal({ type: 'invalid_request_error', message: 'Too long' }, {}),
    null,
    null,
  ],
  [
    'has not responded in time',
    Object.assign(new Error('x'), { cause: new ModelError('Silent') }),
    null,
    null,
  ],
])('calculates the delay before a retry when the server %s', (_, error, first, third) => {
  expect(secondsUntilRetry(error, 1)).toBe(first);
  // The third attempt tells the two lists of delays apart: the one for busy servers gives 8, while
  // the one for other server errors ends after two entries and gives null. A delay that the server
  // names stays the same.
  expect(secondsUntilRetry(error, 3)).toBe(third);
});
