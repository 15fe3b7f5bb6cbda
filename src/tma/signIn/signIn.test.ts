// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { setBearerToken, withBearerToken } from './bearerToken';
import { createLinkUrl } from './linkUrl';
import { classifySignIn, parseExpiry, signIn } from './signIn';

afterEach(() => vi.unstubAllGlobals());

const linkCode = 'ABCD-EFGH';
const own = `${window.location.origin}/?tmaLinkCode=${linkCode}`;

it.each([
  [200, {}, { kind: 'ok' }],
  [200, { status: 'ok' }, { kind: 'ok' }],
  [200, { status: 'Expired' }, { kind: 'rejected' }],
  [200, { status: 'ok', error: 'not so' }, { kind: 'rejected' }],
  [403, { status: 'LINK_REQUIRED', linkCode }, { kind: 'link_required', linkCode, linkUrl: own }],
  [200, { link_required: true, linkCode: 'a b' }, { kind: 'link_required', linkCode: undefined }],
  [200, { error: 'link-required', link_url: 'http://t.me/x' }, { linkUrl: undefined }],
  [200, { error: 'link-required', link_url: 'https://t.me/x' }, { linkUrl: 'https://t.me/x' }],
  [501, {}, { kind: 'unavailable' }],
  [401, {}, { kind: 'rejected' }],
])('classifies the sign-in response %i %j', (status, body, expected) => {
  expect(classifySignIn(status, body)).toMatchObject(expected);
});

it.each([
  [own, own],
  [own.replace('ABCD', 'WXYZ'), own],
  [`https://else.test/?tmaLinkCode=${linkCode}`, own],
  [undefined, own],
])('builds the link address from the proposed address %s', (proposed, url) => {
  expect(createLinkUrl(linkCode, proposed)).toBe(url);
});

it.each([
  [1_700_000_000, 1_700_000_000_000],
  [1_700_000_000_000, 1_700_000_000_000],
  ['2023-11-14T22:13:20Z', 1_700_000_000_000],
  [0, undefined],
  ['', undefined],
  [null, undefined],
])('parses the expiry time %j', (value, time) => {
  expect(parseExpiry(value)).toBe(time);
});

it.each([
  ['a valid session', [[200, { authenticated: true }]], 'ok', 1],
  ["the owner on the engine's computer", [[200, { kind: 'loopback' }]], 'ok', 1],
  [
    'an anonymous visitor',
    [
      [200, { kind: 'anonymous', authenticated: false }],
      [200, {}],
    ],
    'ok',
    2,
  ],
  [
    'an expired session',
    [
      [401, {}],
      [401, {}],
    ],
    'rejected',
    2,
  ],
  ['no response', [null], 'offline', 1],
  ['an error, and the connection is lost during the sign-in', [[401, {}], null], 'offline', 2],
] as const)(
  'handles the sign-in when the session check returns %s',
  async (_, answers, kind, calls) => {
    const left = [...answers] as ([number, object] | null)[];
    const ask = vi.fn(async () => {
      const answer = left.shift();
      if (!answer) throw new TypeError('Failed to fetch');
      return Response.json(answer[1], { status: answer[0] });
    });
    vi.stubGlobal('fetch', ask);
    expect((await signIn('a=1')).kind).toBe(kind);
    expect(ask).toHaveBeenCalledTimes(calls);
  },
);

it('adds the token only to API requests to the own engine', () => {
  const place = { origin: 'https://tolva.test', href: 'https://tolva.test/x' };
  const sent = (input: string, headers = {}) =>
    new Headers(withBearerToken(input, { headers }, place)?.headers).get('authorization');
  setBearerToken('a'.repeat(16));
  expect(sent('/api/bots')).toBe(`Bearer ${'a'.repeat(16)}`);
  expect(sent('/assets/x')).toBeNull();
  expect(sent('https://else.test/api/bots')).toBeNull();
  expect(sent('/api/bots', { Authorization: 'Own' })).toBe('Own');
  setBearerToken('a'.repeat(15));
  expect(sent('/api/bots')).toBeNull();
});
