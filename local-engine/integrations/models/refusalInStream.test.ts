/*
 * Checks that toRefusal turns an error reported within a stream into an AI_APICallError with a
 * fitting status, and hands back everything else as it came.
 */
import { TypeValidationError } from 'ai';
import { expect, test } from 'vitest';
import { toRefusal } from './refusalInStream';

/** An event that is neither a part of an answer nor an error in the usual form. */
const unusualEvent = (value: unknown) => new TypeValidationError({ value, cause: 'No choices' });

// A numeric code wins, even as text: '401' gives 401. Wording about length comes next, so the last
// row gives 400 although its type, server_error, alone would give 500.
test.each([
  [{ message: 'Model does not support images' }, 400],
  [unusualEvent({ error: 'Model does not support images' }), 400],
  [{ message: 'No endpoints found that support tool use', code: 404 }, 404],
  [{ message: 'Incorrect API key', code: '401' }, 401],
  [{ message: 'Slow down', type: 'rate_limit_error' }, 429],
  [{ message: 'Overloaded', type: 'overloaded_error' }, 503],
  [{ message: 'The decoder failed', type: 'server_error' }, 500],
  [{ message: 'The model has crashed without additional information.' }, 500],
  [{ message: 'model runner has unexpectedly stopped' }, 500],
  [{ message: 'Unexpected role “system”' }, 400],
  [{ message: 'The prompt is too long', type: 'server_error' }, 400],
])('the error %o within a stream counts like status %i', (error, statusCode) => {
  expect(toRefusal(error, {})).toMatchObject({ name: 'AI_APICallError', statusCode });
});

test.each([new Error('The connection broke'), unusualEvent({ choices: 'none' })])(
  '%o is no refusal',
  (error) => {
    // toBe demands the same object: an event whose value has no error field must come back
    // unwrapped.
    expect(toRefusal(error, {})).toBe(error);
  },
);
