// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { isValidPin, parseShareList, parseShareRecord, type ShareOptions } from './shareRecords';
import { day, now } from './testing/createShare';

/**
 * Differs from the default brand, so a result of `vantrel` can only come from these choices.
 */
const choices: ShareOptions = { ttl: '24h', brandMode: 'vantrel', pin: '' };

// The chosen lifetime of 86,400 seconds times 1000 gives `day`, the expected expiry when the
// response has none or one that is already past. A future expiry, even by 5 ms, is taken as it is.
test.each([
  [
    { share: { id: 'abc_-9', expiresAt: now + 5, hasPin: true } },
    { expiresAt: now + 5, hasPin: true },
  ],
  [
    { id: 'abcdef', brandMode: 'other' },
    { expiresAt: now + day, brandMode: 'vantrel' },
  ],
  [{ id: 'abcdef', expiresAt: new Date(now - 1).toISOString() }, { expiresAt: now + day }],
])('parses the new link from response %#', (answer, share) => {
  expect(parseShareRecord(answer, choices, 3, now)).toMatchObject({ version: 3, ...share });
});

test('rejects share records with an invalid ID or status', () => {
  expect(parseShareRecord({ id: 'abcde' }, choices, 1)).toBeNull();
  // Dots and slashes are outside the allowed characters, so an id cannot add path segments to the
  // link.
  expect(parseShareRecord({ share: { id: '../../x' } }, choices, 1)).toBeNull();
  expect(parseShareList({ shares: {} })).toBeNull();
  const ids = parseShareList({
    shares: [
      { id: 'expired', status: 'active', expired: true },
      { id: 'revoked', status: 'revoked', expired: true },
      { id: 'unknown', status: 'paused' },
      { id: 'bad id!', status: 'active' },
      null,
    ],
  })?.map(({ id, status }) => [id, status]);
  // `unknown` has a valid id and is dropped for its status; `bad id!` is dropped for its id.
  expect(ids).toEqual([
    ['expired', 'expired'],
    ['revoked', 'revoked'],
  ]);
});

// Valid PINs are empty or have 4 to 12 ASCII letters and digits.
test.each([
  ['', true],
  ['abc', false],
  ['Abc4', true],
  ['пин5', false],
  ['1234567890123', false],
])('validates the PIN "%s"', (pin, isValid) => {
  expect(isValidPin(pin)).toBe(isValid);
});
