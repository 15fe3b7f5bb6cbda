// @vitest-environment jsdom

import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineClient } from './client/EngineClient';
import { stubFetch, stubHangingFetch } from './client/testing/stubFetch';
import {
  getSession,
  maskEmail,
  normalizeSession,
  normalizeTenantStatus,
  takePairingCodeFromAddress,
} from './session';
import { cloudLogoutRequest, pairingDeviceLabel } from './signIn';

// The timeout test fakes the clock and the pairing tests rewrite the address, so both are put back
// before the next test.
afterEach(() => {
  vi.useRealTimers();
  window.history.replaceState(null, '', '/');
});

describe('the session', () => {
  // The rows show how a response is sorted: a session id whose tenant is still 'creating' becomes
  // a cloud account, a passkey count of 2.7 is floored to 2, and the scope 1 is dropped because it
  // is not a text.
  it.each<[object, object]>([
    [{ kind: 'loopback' }, { kind: 'loopback', scopes: [] }],
    [
      { kind: 'loopback', trust: ' service ', scopes: ['admin', 1] },
      { kind: 'loopback', trust: 'service', scopes: ['admin'] },
    ],
    [
      { kind: 'session', id: 's' },
      { kind: 'session', id: 's', label: 'Here', scopes: [], expiresAt: 0 },
    ],
    [
      { kind: 'loopback', codesInLog: true },
      { kind: 'loopback', scopes: [], codesInLog: true },
    ],
    [{ kind: 'session', id: 's', authenticated: false }, { kind: 'anonymous' }],
    [
      { kind: 'session', id: 's', authenticated: true, tenantStatus: 'creating' },
      { kind: 'cloud_account', id: 's', tenantStatus: 'provisioning' },
    ],
    [
      { authenticated: true, inviteStatus: 'REVOKED', passkeyCount: 2.7, label: 'ann@example.org' },
      {
        kind: 'cloud_account',
        id: null,
        tenantStatus: 'revoked',
        passkeyCount: 2,
        emailMasked: 'an***@example.org',
      },
    ],
    [{ authenticated: true }, { kind: 'cloud_account', tenantStatus: 'none', passkeyCount: 0 }],
  ])('reads the session response %j', (body, session) => {
    // toMatchObject ignores extra fields, so a row lists only what it is about. 'Here' is the
    // fallback for a session without a label.
    expect(normalizeSession(body, 'Here')).toMatchObject(session);
  });

  it('rejects an unknown session format', async () => {
    // A session without an id and without an `authenticated` flag fits no kind.
    expect(() => normalizeSession({ kind: 'session' }, '')).toThrow('Unknown session');
    // The kind 'anonymous' alone is not enough either: only `authenticated: false` leads to an
    // anonymous session, so this body is rejected as well.
    stubFetch({ body: { kind: 'anonymous' } });
    await expect(getSession(new EngineClient())).rejects.toMatchObject({
      status: 500,
      code: 'bad_session',
    });
  });

  it('maps the status texts of the cloud, and ignores inherited property names', () => {
    // 'READY ' needs trimming and lower case. 'constructor' is inherited by plain objects, so a
    // lookup without an own-property check would find a function.
    const words = ['READY ', 'pending', 'failed', 'disabled', 'constructor', null];
    const states = ['ready', 'provisioning', 'error', 'revoked', 'none', 'none'];
    expect(words.map(normalizeTenantStatus)).toEqual(states);
  });

  // An address that already has an asterisk comes back unchanged, so masking twice does no harm.
  // With nothing before the @, or no @ at all, the result is null.
  it.each([
    ['a@example.org', 'a***@example.org'],
    ['an***@example.org', 'an***@example.org'],
    ['@example.org', null],
    ['nobody', null],
  ])('masks the email address %s', (address, masked) => {
    expect(maskEmail(address)).toBe(masked);
  });
});

describe('cloud account requests', () => {
  it('send the CSRF header, follow no redirects and never reject', async () => {
    // The three answers are used in order: a refusal with a code, an empty success, and a fetch
    // that throws.
    const sent = stubFetch(
      { status: 403, body: { error: 'closed' } },
      { status: 204 },
      new TypeError('redirect'),
    );
    expect(await cloudLogoutRequest()).toEqual({ ok: false, status: 403, code: 'closed' });
    expect(await cloudLogoutRequest()).toEqual({ ok: true, status: 204, code: null });
    expect(await cloudLogoutRequest()).toEqual({ ok: false, status: 0, code: 'network' });
    expect(sent[0]?.headers.get('x-tolva-csrf')).toBe('1');
    expect(sent[0]?.init).toMatchObject({ redirect: 'error', cache: 'no-store', body: '{}' });
  });

  it('time out after 20 seconds', async () => {
    // The clock must be faked before the request starts, or its timeout would run in real time.
    vi.useFakeTimers();
    stubHangingFetch();
    // Not awaited yet, because the request hangs until the clock is moved below.
    const outcome = cloudLogoutRequest();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(await outcome).toEqual({ ok: false, status: 0, code: 'network' });
  });
});

// '%E0%A4%A' ends in the middle of an escape: the code is null, yet the address is still cleaned.
// '/pairing' only begins like '/pair', so without a code it keeps its hash.
it.each([
  ['/pair#code=AB%20C', 'AB C', '/'],
  ['/settings?x=1#tab=a&code=Z9', 'Z9', '/settings?x=1'],
  ['/pair/', null, '/'],
  ['/pair#code=%E0%A4%A', null, '/'],
  ['/pairing#tab=a', null, '/pairing#tab=a'],
])('reads the pairing code from %s and removes it from the address', (address, code, left) => {
  window.history.replaceState(null, '', address);
  // The number of entries must not grow, since a pushed entry would leave the code one step back
  // in the history.
  const entries = window.history.length;
  expect(takePairingCodeFromAddress()).toBe(code);
  expect(window.location.href.slice(window.location.origin.length)).toBe(left);
  expect(window.history.length).toBe(entries);
});

it('returns the pairing code even if the address cannot be changed', () => {
  window.history.replaceState(null, '', '/pair#code=abc');
  // Only the next call throws, and that is the one made by the function under test.
  const replace = vi.spyOn(window.history, 'replaceState').mockImplementationOnce(() => {
    throw new DOMException('Too many calls', 'SecurityError');
  });
  expect(takePairingCodeFromAddress()).toBe('abc');
  replace.mockRestore();
});

describe('the name of this device', () => {
  let agent = '';
  beforeEach(() => {
    // The getter reads `agent` at each access, so a row can set it after the spy is in place.
    vi.spyOn(window.navigator, 'userAgent', 'get').mockImplementation(() => agent);
  });

  // Edge also names Chrome and Safari, and Chrome also names Safari, so the more specific browser
  // has to win.
  it.each([
    ['(Windows NT 10.0) Chrome/1 Safari/1 Edg/1', 'Tolva · Edge · Windows'],
    ['(Linux; Android 15) Chrome/1 Safari/1', 'Tolva · Chrome · mobile device'],
    ['(Macintosh; Intel Mac OS X) Safari/1', 'Tolva · Safari · Mac'],
    ['curl', 'Tolva · browser · this device'],
  ])('is built from the user agent %s', (userAgent, label) => {
    agent = userAgent;
    expect(pairingDeviceLabel()).toBe(label);
  });
});
