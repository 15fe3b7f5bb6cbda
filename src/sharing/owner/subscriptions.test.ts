/*
 * Checks which words in an error code select a subscription state, and that a plain
 * `ERR_AUTH_REQUIRED` selects none.
 */
import { expect, it } from 'vitest';
import { parseTestError } from './subscriptions';

it.each([
  ['ERR_SPONSOR_QUOTA_EXCEEDED', 'exhausted'],
  ['ERR_SPONSOR_COMPUTER_OFFLINE', 'offline'],
  ['ERR_AUTH_REQUIRED_SUB', 'sign_in_required'],
  ['ERR_AUTH_REQUIRED', undefined],
])('detects the subscription state from the error %s', (code, state) => {
  expect(parseTestError(code)?.state).toBe(state);
});
