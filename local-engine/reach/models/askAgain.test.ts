/*
 * Checks which failures whenToAskAgain finds worth another try, and after how many seconds. The
 * errors are built by hand: refusal makes one that can carry a status, a body and a header,
 * dropped one without a status, whose cause holds a code.
 */
import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { whenToAskAgain } from './askAgain';
import { ModelFailure } from './failures';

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
 * The message matches no pattern for a broken line, so the code alone decides: UND_ERR_SOCKET
 * passes, ECONNREFUSED does not.
 */
const dropped = (code: string) =>
  new APICallError({
    message: 'Cannot connect to API',
    url: '',
    requestBodyValues: {},
    cause: { code },
  });

// Waits are rounded up, so 1.2 gives 2 and 12.5 gives 13. The missing quota outweighs its header
// of 7 seconds.
test.each([
  ['names its wait', refusal(429, '', '7'), 7],
  ['names it in words', refusal(429, 'Rate limit reached. Please try again in 1.2s.'), 2],
  ['names it as a field', refusal(429, '{"retryDelay": "12.5s"}'), 13],
  ['is overloaded', refusal(529), 2],
  ['says so within its stream', { type: 'overloaded_error', message: 'Overloaded' }, 2],
  ['breaks the line', dropped('UND_ERR_SOCKET'), 2],
  ['is not there', dropped('ECONNREFUSED'), null],
  ['wants to be paid', refusal(429, '{"code":"insufficient_quota"}', '7'), null],
  ['finds the request wrong', refusal(400), null],
  ['says so within its stream too', { type: 'invalid_request_error', message: 'Too long' }, null],
  ['was silent', Object.assign(new Error('x'), { cause: new ModelFailure('Silent') }), null],
])('a server that %s is asked again in due time', (_, error, seconds) => {
  expect(whenToAskAgain(error, 1)).toBe(seconds);
  expect(whenToAskAgain(error, 3)).toBeNull();
});
