import { expect, test } from 'vitest';
import { generateOneTimeCode } from './oneTimeCode';

/**
 * The key "12345678901234567890" and its code at 59 seconds come from the test values of the TOTP
 * standard.
 */
const key = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';

test.each([
  [key, '287082'],
  ['gezd gnbv gy3t qojq gezd gnbv gy3t qojq', '287082'],
  [`otpauth://totp/Shop:anna?secret=${key}&digits=8`, '94287082'],
  ['not a key!', null],
  [`otpauth://hotp/Shop?secret=${key}&counter=1`, null],
])('generates a one-time code only from a valid key: %s', (stored, code) =>
  expect(generateOneTimeCode(stored, 59_000)).toBe(code),
);
