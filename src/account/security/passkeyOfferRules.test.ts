/*
 * Checks two pure functions against tables of inputs: when a passkey is offered, and which label a
 * browser gets. The facts and the user agent are passed in as arguments, so neither the stored
 * answer nor the real `navigator` plays a part.
 */
import { expect, it } from 'vitest';
import { passkeyDeviceLabel, shouldOfferPasskey } from './passkeyOfferRules';

it('offers a passkey only if none exists, passkeys are supported and it was not dismissed', () => {
  const facts = { activeCount: 0, serverSupported: true, environmentSupported: true, memory: null };
  // Each change after the empty baseline breaks one condition only, so a wrong result points to
  // that condition.
  const cases = [
    {},
    { activeCount: 1 },
    { serverSupported: false },
    { environmentSupported: false },
    { memory: 'dismissed' },
    { memory: 'anything' },
  ];
  expect(cases.map((change) => shouldOfferPasskey({ ...facts, ...change }))).toEqual([
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
});

// The Mac user agent appears twice: 5 touch points make it an iPad, 0 a Mac.
it.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)', 5, 'iPhone · Face ID'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 5, 'iPad · Face ID / Touch ID'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 0, 'Mac · Touch ID'],
  ['Mozilla/5.0 (Linux; Android 16)', 5, 'Android · Passkey'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 10, 'Windows · Windows Hello'],
  ['Mozilla/5.0 (X11; Linux x86_64)', 0, 'Tolva · Passkey'],
])(
  'names a passkey created with the browser %s and %i touch points %s',
  (userAgent, maxTouchPoints, label) => {
    expect(passkeyDeviceLabel({ userAgent, maxTouchPoints })).toBe(label);
  },
);
