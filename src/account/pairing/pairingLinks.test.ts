/*
 * Checks, mostly with tables of input and expected outcome, how pairing links, scanned texts and
 * typed computer addresses are parsed, and which of them are refused. The parsers return either a
 * value or a reason, and `read` folds both into one comparable value, so a row can expect an
 * object or a reason word. Where a text breaks several rules, the expected reason also pins the
 * order of the checks. Product hosts come from a stubbed environment variable, so
 * `product.example` counts as Tolva's own host throughout.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { parseComputerLink, parseTypedComputer, validateComputerAddress } from './computerAddress';
import {
  buildPairDeepLink,
  classifyScannedQr,
  openPairPageFromQr,
  parsePairingInput,
  parseQrPairLink,
} from './pairingLinks';

// The host rules read this variable on each call, not once at import, so stubbing it here still
// takes effect.
beforeEach(() => {
  vi.stubEnv('VITE_TOLVA_WEB_DOMAIN', 'product.example');
});
afterEach(() => {
  vi.unstubAllEnvs();
});

/**
 * 20 characters fit the 16 to 256 of a QR token and exceed the 15 of a short pairing code, so the
 * bare token cannot be taken for a code.
 */
const token = 'q'.repeat(20);
/**
 * The origin is encoded so that its own colon and slashes stay inside the query parameter.
 */
const inApp = (origin: string) => `tolva://pair?origin=${encodeURIComponent(origin)}#code=abcd`;

/** Returns the reason of an error, or else the parsed value without `ok`. */
const read = (outcome: { ok: boolean; reason?: string }) => {
  const { ok, reason, ...value } = outcome;
  return ok ? value : reason;
};

// An app link may carry its code in the query or the hash, but a web link only in the hash, so
// `/pair?code=abcd` on the product host fails with "code". `12345` is not six digits and then not
// a URL, hence "scheme". `notproduct.example` is refused because a subdomain must end in
// `.product.example`, dot included.
it.each([
  ['', 'empty'],
  [' 123456 ', { code: '123456', origin: null }],
  ['12345', 'scheme'],
  ['tolva://pair#code=abcd', { code: 'abcd', origin: null }],
  ['tolva:pair?code=abcd', { code: 'abcd', origin: null }],
  ['tolva://pair:80#code=abcd', 'port'],
  ['tolva://other#code=abcd', 'path'],
  ['tolva://pair/x#code=abcd', 'path'],
  ['tolva://me@pair#code=abcd', 'userinfo'],
  ['tolva://pair#code=abc', 'code'],
  [inApp('https://my.product.example'), { code: 'abcd', origin: 'https://my.product.example' }],
  [inApp('https://product.example:8443'), 'port'],
  [inApp('https://product.example/x'), 'path'],
  [inApp('https://elsewhere.example'), 'host'],
  ['https://mac.net-1.ts.net/pair#code=abcd', { code: 'abcd', origin: 'https://mac.net-1.ts.net' }],
  ['https://notproduct.example/pair#code=abcd', 'host'],
  ['https://me:pw@product.example/pair#code=abcd', 'userinfo'],
  ['https://product.example/pairing#code=abcd', 'path'],
  ['https://product.example/pair?code=abcd', 'code'],
  ['http://product.example/pair#code=abcd', 'scheme'],
])('parses the pasted pairing code or link "%s"', (text, expected) => {
  expect(read(parsePairingInput(text))).toEqual(expected);
});

it.each([
  [`tolva://qr?token=${token}`, { kind: 'qr', token, origin: null }],
  [`tolva:qr#token=${token}`, { kind: 'qr', token, origin: null }],
  ['tolva://qr?token=short', 'code'],
  [
    `https://product.example/pair#x=1&qr=${token}`,
    { kind: 'qr', token, origin: 'https://product.example' },
  ],
  [`https://product.example:81/pair#qr=${token}`, 'port'],
  [`https://mac.net-1.ts.net/pair#qr=${token}`, 'host'],
  ['http://192.168.1.20/pair#code=abcd', 'port'],
  ['http://192.168.1.20:80/pair#code=abcd', 'port'],
  ['http://127.0.0.1:8080/pair#code=abcd', 'scheme'],
  ['http://192.168.1.999:8080/pair#code=abcd', 'scheme'],
  [
    'http://my-mac.local:18899/pair#code=abcd',
    { kind: 'code', code: 'abcd', origin: 'http://my-mac.local:18899' },
  ],
  [inApp('http://10.0.0.4:18899'), { kind: 'code', code: 'abcd', origin: 'http://10.0.0.4:18899' }],
  [inApp('http://8.8.8.8:18899'), 'scheme'],
  ['654321', { kind: 'code', code: '654321', origin: null }],
])('parses the scanned pairing code or link "%s"', (text, expected) => {
  expect(read(parseQrPairLink(text))).toEqual(expected);
});

const home = 'http://192.168.1.5:18899';
const cloud = `https://product.example/pair#qr=${token}`;
// The second column is the origin of the page that scans. The page's own origin is compared before
// the general host rules, so the Tailscale link passes on its own page. A LAN link is approved on
// a different page too, because its origin is ignored. Without whitespace, `abcd-123` has the form
// of a short pairing code, while `a b` shrinks to two characters and is no code at all.
it.each([
  ['', home, 'empty'],
  [`${token.slice(0, 8)} ${token.slice(8)}`, home, { type: 'approve-qr', token }],
  ['abcd-123', home, 'pair-code'],
  ['a b', home, 'code'],
  [`/pair#qr=${token}`, home, { type: 'approve-qr', token }],
  [`/pair#qr=${token}`, 'null', 'host'],
  ['/other', home, 'path'],
  [`/\\evil.example/pair#qr=${token}`, home, 'host'],
  [`//evil.example/pair#qr=${token}`, home, 'code'],
  [`${home}/pair#qr=${token}`, home, { type: 'approve-qr', token }],
  [`${home}/pair#qr=${token}`, 'https://mac.net-1.ts.net', { type: 'approve-qr', token }],
  [`http://8.8.8.8:18899/pair#qr=${token}`, home, 'scheme'],
  [`${home}/pair#code=abcd`, home, 'pair-code'],
  [
    `https://mac.net-1.ts.net/pair#qr=${token}`,
    'https://mac.net-1.ts.net',
    { type: 'approve-qr', token },
  ],
  [cloud, 'https://product.example', { type: 'approve-qr', token }],
  [cloud, home, { type: 'go', url: cloud, origin: 'https://product.example' }],
  [`https://evil.example/pair#qr=${token}`, home, 'host'],
  ['https://product.example/pair#code=abcd', home, 'pair-code'],
  ['javascript:alert(1)', home, 'scheme'],
])(
  'on a phone, decides what to do with the scanned code "%s" on the page %s',
  (text, page, expected) => {
    expect(read(classifyScannedQr(text, page))).toEqual(expected);
  },
);

// The refused addresses fail for a wrong path, a foreign host and text that is no URL.
it('opens only a pairing page from a scanned code', () => {
  const open = vi.fn();
  const refused = [cloud.replace('/pair', '/x'), cloud.replace('product', 'evil'), 'x'];
  expect(refused.map((address) => openPairPageFromQr(address, open))).toEqual(
    refused.map(() => false),
  );
  expect(openPairPageFromQr(cloud, open)).toBe(true);
  // One recorded call after four attempts proves that the refused addresses never reached `open`.
  expect(open.mock.calls).toEqual([[cloud]]);
});

it.each([
  ['https://tolva.home.example', true],
  ['http://tolva.home.example', false],
  ['https://my-mac.local', false],
  ['https://10.0.0.1', false],
  ['https://10-0-0-1.nip.io', false],
  ['https://app.192-168-0-1.sslip.io', false],
  ['https://8-8-8-8.nip.io', true],
  ['https://single', false],
])('creates a link to the phone app for %s: %s', (origin, isOffered) => {
  const link = `tolva://pair?origin=${encodeURIComponent(origin)}#code=abcd`;
  expect(buildPairDeepLink(origin, ' abcd ')).toBe(isOffered ? link : null);
});

describe('entering the address of a computer', () => {
  const at = (host: string, kind = 'custom-https') => ({ origin: `https://${host}`, host, kind });
  it.each([
    ['  ', 'empty'],
    ['javascript:alert(1)', 'bad_scheme'],
    ['ftp://a.example', 'bad_scheme'],
    ['http://a.example', 'not_https'],
    ['https://me@a.example', 'credentials'],
    ['https://@a.example', 'credentials'],
    ['192.168.1.5', 'ip_literal'],
    ['0x7f000001', 'ip_literal'],
    ['[::1]', 'ip_literal'],
    ['my-mac.local', 'local_host'],
    ['single', 'bad_host'],
    ['a.example1', 'bad_host'],
    ['my mac.example', 'bad_url'],
    ['A.Example.:443/x', at('a.example')],
    ['a.example:8443', at('a.example:8443')],
    ['mac.net-1.ts.net', at('mac.net-1.ts.net', 'tailscale')],
    ['product.example', at('product.example', 'tolva')],
  ])('validates "%s"', (text, expected) => {
    expect(read(validateComputerAddress(text))).toEqual(expected);
  });

  // A typed code wins over the one in the link, and a missing code is no error.
  it.each([
    ['a.example/pair#code=abcd', '', 'abcd'],
    ['a.example?code=abcd', '', 'abcd'],
    ['a.example#code=abcd', ' other ', 'other'],
    ['a.example', '', ''],
    ['a.example?next=x#code=abcd', '', 'redirect_param'],
    ['a.example#code=ab', '', 'bad_code'],
  ])('reads the link %s with the typed code "%s"', (link, typed, expected) => {
    const outcome = parseComputerLink(link, typed);
    expect(outcome.ok ? outcome.value.code : outcome.reason).toBe(expected);
    if (outcome.ok) expect(outcome.value.target).toBe('https://a.example/pair');
  });

  // A code entered in the address field belongs to the current page's host, and its spaces become
  // hyphens.
  it.each([
    ['ABCD-EFGH-JKMN', '', 'page.example', 'ABCD-EFGH-JKMN'],
    [' abcd efgh jkmn ', '', 'page.example', 'abcd-efgh-jkmn'],
    ['', 'ABCD-EFGH-JKMN', 'page.example', 'ABCD-EFGH-JKMN'],
    ['a.example', 'ABCD-EFGH-JKMN', 'a.example', 'ABCD-EFGH-JKMN'],
    ['a.example', '', 'a.example', ''],
    ['localhost', '', 'local_host', undefined],
    ['', '', 'empty', undefined],
  ])('the address "%s" and the code "%s" lead to %s', (link, code, place, known) => {
    const outcome = parseTypedComputer(link, code, 'https://page.example');
    expect(outcome.ok ? outcome.value.host : outcome.reason).toBe(place);
    expect(outcome.ok ? outcome.value.code : undefined).toBe(known);
  });
});
