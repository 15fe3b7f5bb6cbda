/*
 * Checks that the account prefix has 12 characters and stays the same when the global `crypto`
 * object is empty.
 */
import { expect, it, vi } from 'vitest';
import { accountHashPrefix } from './probeBridge';

it('computes the hash of the account also without the crypto functions of the browser', () => {
  const prefix = accountHashPrefix('acct_7');
  vi.stubGlobal('crypto', {});
  expect(accountHashPrefix('acct_7')).toBe(prefix);
  expect(prefix).toHaveLength(12);
});
