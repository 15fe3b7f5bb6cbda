/*
 * Checks which closing text each flag of a secret or sign-in request leads to, and that a request
 * without flags has no outcome.
 */
import { expect, it } from 'vitest';
import type { SecretRequest, SignInRequest } from '../../engine/records/types';
import { getSecretOutcome, getSignInOutcome } from './secretRules';

// Each row sets at most one flag, so the precedence between several flags is not covered here.
it.each<[Partial<SecretRequest>, string | undefined]>([
  [{}, undefined],
  [{ savedAt: 5 }, 'Done · value hidden'],
  [{ dismissed: true }, 'Postponed'],
  [{ stopped: true }, 'Action stopped'],
  [{ superseded: true }, 'Request already closed'],
])('a request for a secret with %j', (parts, text) => {
  // The optional chaining turns a null outcome into undefined, which is why the open request
  // expects undefined.
  expect(getSecretOutcome({ target: 'customSecret', ...parts })?.text).toBe(text);
});

it.each<[SignInRequest, string | undefined]>([
  [{}, undefined],
  [{ answeredInChat: true }, 'Card completed'],
  [{ state: 'cancelled' }, 'Cancelled'],
  [{ expired: true }, 'Card expired'],
])('a request to sign in with %j', (parts, text) => {
  expect(getSignInOutcome(parts)?.text).toBe(text);
});
