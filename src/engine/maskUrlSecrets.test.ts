/*
 * Checks that secret parameters are masked and credentials removed, also where the address has no
 * scheme and cannot be parsed as a URL.
 */
import { expect, it } from 'vitest';
import { maskUrlSecrets } from './maskUrlSecrets';

it.each([
  ['https://a.example/?API_Key=1&region=eu', 'https://a.example/?API_Key=•••&region=eu'],
  ['https://me:pw@a.example/x', 'https://a.example/x'],
  ['//me:pw@a.example/x', '//a.example/x'],
])('masks the secrets of %s: %s', (address, shown) => {
  expect(maskUrlSecrets(address)).toBe(shown);
});
