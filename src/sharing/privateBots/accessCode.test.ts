/*
 * Checks how access codes are parsed, how long to wait after a `Retry-After` header, when a claim
 * id is reused, which redirect paths pass and which bot an activation opens.
 */
import { expect, it } from 'vitest';
import { parseAccessCode, retryAfterSeconds, reuseClaim, safeRedirectPath } from './accessCode';
import { activatedBotId } from './activateCode';
import { makeCatalogBot } from './testing/makeCatalogBot';

// The second code has nine characters in its last group, one more than a `tlv` code may have, so
// it counts as a `bot_token`. "five5" is one character too short for a token.
it.each([
  [' «tlv-ab12-cdefghij» ', 'tlv', 'TLV-AB12-CDEFGHIJ'],
  ['TLV-AB12-CDEFGHIJK', 'bot_token', 'TLV-AB12-CDEFGHIJK'],
  ['https://tolva.example/g/a%20b?x=1', 'room', '/g/a b'],
  ['/g/token', 'room', '/g/token'],
  ['tolva.example/i/token-1', 'bot_token', 'token-1'],
  ['tolva.example/x/token-1', 'unknown', ''],
  ['https://tolva.example', 'unknown', ''],
  ['five5', 'unknown', ''],
  ['two words', 'unknown', ''],
])('recognises the type of the access code %s as %s', (input, kind, code) => {
  expect(parseAccessCode(input)).toEqual({ code, kind });
});

// The clock is set to 0, so a date ten minutes after the epoch gives 600. Longer waits are capped
// at 3600, and a past date gives 1.
it.each([
  ['120', 120],
  ['7200', 3600],
  ['Thu, 01 Jan 1970 00:10:00 GMT', 600],
  ['Wed, 31 Dec 1969 00:00:00 GMT', 1],
  ['soon', 30],
  [null, 30],
])('after the Retry-After header "%s", waits %i seconds', (header, seconds) => {
  expect(retryAfterSeconds(header, 0)).toBe(seconds);
});

it('reuses the claim id for the same attempt, and creates a new one otherwise', () => {
  const first = reuseClaim(null, 'code', 'tax');
  expect(reuseClaim(first, 'code', 'tax')).toBe(first);
  expect(reuseClaim(first, 'code').claimId).not.toBe(first.claimId);
});

it('redirects only to pages of this site', () => {
  // Browsers read a backslash in a web address as a slash, so the third path would leave the site
  // just like the second.
  const paths = ['/chat?id=1', '//evil.example', '/\\evil.example', 'https://evil.example', '/a b'];
  expect(paths.map(safeRedirectPath)).toEqual(['/chat?id=1', null, null, null, null]);
});

it('finds the unlocked bot in the catalogue', () => {
  const activation = {
    status: 'active',
    provider: '',
    botId: null,
    grantId: 'g',
    roomId: null,
    redirectPath: null,
  } as const;
  const tax = makeCatalogBot({ botId: 'b' });
  const sharedBot = makeCatalogBot({ catalogBotId: 'lent', botId: 'c', grantId: 'g' });
  // The grant id is tried before the catalogue id, so "c" wins although `tax` itself has the bot
  // "b".
  expect(activatedBotId(activation, tax, [tax, sharedBot])).toBe('c');
  expect(activatedBotId(activation, tax, [tax])).toBe('b');
  expect(activatedBotId(activation, null, [tax])).toBeNull();
  expect(activatedBotId({ ...activation, botId: 'told' }, tax, [tax])).toBe('told');
});
