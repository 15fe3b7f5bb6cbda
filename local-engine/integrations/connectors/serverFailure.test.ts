/*
 * Fixes the texts that `toServerFailure` produces for errors of the MCP SDK and of the OAuth
 * sign-in, including which rule wins when several could apply.
 */
import { expect, test } from 'vitest';
import { toServerFailure } from './serverFailure';

// In the case with `HTTP 502`, the status in the message decides before the error code or the
// parser's words are looked at. A message with nothing after its prefix falls back to the code.
test.each([
  [
    { code: -32603, message: 'MCP error -32603: The notebook is closed.' },
    'The service says: The notebook is closed.',
  ],
  [{ code: -32603, message: 'MCP error -32603: ' }, 'The service refused the request (-32603).'],
  [{ errorCode: 'access_denied', message: '' }, 'The service refused the request (access_denied).'],
  [{ errorCode: 'temporarily_unavailable', message: '' }, 'The service is having problems.'],
  [
    {
      errorCode: 'server_error',
      message: 'HTTP 502: Invalid OAuth error response: SyntaxError: Unexpected token',
    },
    'The service is having problems.',
  ],
  [
    { code: -1, message: 'Streamable HTTP error: Unexpected content type: text/html' },
    'The service answered in a format that Tolva does not know.',
  ],
])('explains the error %j', (error, text) => {
  expect(toServerFailure(error, { hasKey: true }).message).toBe(text);
});

// The token has 600 characters and a reason is cut at 500, so cutting first would leave a part
// that the mask no longer recognizes.
test('a token of the request is hidden before a long reason is cut', () => {
  const token = 'kite77'.repeat(100);
  const error = { code: -1, message: `No access with ${token}. ${'Ask your admin. '.repeat(50)}` };
  const { message } = toServerFailure(error, { hasKey: true, getSecrets: () => [token] });
  expect(message).toMatch(/^The service says: No access with •••\. Ask/);
  expect(message.length).toBeLessThan(600);
});
