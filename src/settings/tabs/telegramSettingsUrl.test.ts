/*
 * Checks that telegramSettingsUrl returns a given address only if it is exactly the settings page
 * on one of the two stubbed cloud hosts. Otherwise it returns the page on the main host, or null
 * without a cloud.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { telegramSettingsUrl } from './telegramSettingsUrl';

afterEach(() => vi.unstubAllEnvs());

const main = 'https://cloud.example/app#s=settings';
const test = 'https://test.example/app#s=settings';

// "test.example.evil.example" only starts with a known host, so it shows that origins are compared
// whole, not by prefix.
it.each([
  [undefined, main],
  ['', main],
  ['not an address', main],
  [main, main],
  [test, test],
  ['http://test.example/app#s=settings', main],
  ['https://test.example:8443/app#s=settings', main],
  ['https://ada@test.example/app#s=settings', main],
  ['https://test.example/app/#s=settings', main],
  ['https://test.example/app?#s=settings', main],
  ['https://test.example/app?a=1#s=settings', main],
  ['https://test.example/app#s=settings&to=x', main],
  ['https://test.example.evil.example/app#s=settings', main],
  ['javascript:alert(1)', main],
])(
  'uses the settings address %j only on a known cloud host, else the default',
  (candidate, url) => {
    vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
    vi.stubEnv('VITE_TOLVA_CLOUD_TEST_HOST', 'test.example');
    expect(telegramSettingsUrl(candidate)).toBe(url);
  },
);

// Stubs no host, so even a well-formed address gives null.
it('returns no cloud settings address without a cloud host', () => {
  expect(telegramSettingsUrl(main)).toBeNull();
});
