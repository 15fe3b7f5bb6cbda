// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { parsePairingLinkInput, scrubLocationPairingHash } from './pairingLink';

const desk = 'https://desk.example.org';

// Null means that the input holds no usable code, and a null `serverOrigin` that it names no
// server. A code in the hash wins over one in the query and is decoded and trimmed: `%20mark`
// gives 'mark'. A server address is reduced to its origin, so `/any` is dropped.
it.each([
  ['abc12', null],
  [' AB12-cd ', { serverOrigin: null, code: 'AB12-cd' }],
  ['ab.cd.ef', null],
  [`${desk}/pair`, null],
  [`${desk}/pair?code=query#code=%20mark`, { serverOrigin: desk, code: 'mark' }],
  ['tolva:pair?code=x', { serverOrigin: null, code: 'x' }],
  [`tolva://pair?code=x#origin=${desk}/any`, { serverOrigin: desk, code: 'x' }],
])('parses %s', (input, target) => {
  expect(parsePairingLinkInput(input)).toEqual(target);
});

// These inputs throw instead of returning null; the last names its server percent-encoded in the
// query.
it.each([
  ['http://desk.example.org/pair#code=x', /^ERR_CLEARTEXT_FORBIDDEN: Pairing links/],
  ['https://192.168.1.4/pair#code=x', /^ERR_UNTRUSTED_LAN_TLS/],
  ['tolva://pair?code=x&origin=https%3A%2F%2Flocalhost', /^ERR_UNTRUSTED_LAN_TLS/],
])('rejects %s', (input, message) => {
  expect(() => parsePairingLinkInput(input)).toThrow(message);
});

it('removes the pairing code from the address and keeps the rest', () => {
  window.history.replaceState({ kept: 1 }, '', '/pair?a=1&code=old#code=AB12&tab=bots');
  expect(scrubLocationPairingHash()).toBe('AB12');
  expect(window.location.href).toMatch(/\/pair\?a=1#tab=bots$/);
  expect(window.history.state).toEqual({ kept: 1 });
  // Without a code the address must stay as it is: writing the query out again through
  // `URLSearchParams` would turn `%20` into `+`.
  window.history.replaceState(null, '', '/?q=a%20b#x');
  expect(scrubLocationPairingHash()).toBeNull();
  expect(window.location.href).toMatch(/\/\?q=a%20b#x$/);
});
