/*
 * Exercises the cookie that marks a browser on this computer as the owner's, with HTTP calls
 * against an engine that each test starts for itself. The usual path is to take a code from the
 * printed address, post it to one of two pairing paths, and send the returned cookies back by
 * hand. `/api/auth/session` then tells whether that caller counts as `loopback`, `session` or
 * `anonymous`. Calls that name no cookie are expected to pass as the owner's browser, so other
 * browsers are simulated by overriding the cookie header.
 */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { get, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { hasIpv6 } from '../base/http/testPort';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { createOwnerAddress } from './ownerAddress';
import { createPairingCode } from './pairing';
import { findCaller, LOOPBACK_ACCOUNT, openSession } from './sessions';
import { TestVisitor } from './testVisitor';

/**
 * Each test starts its own engine because some need other options, such as `hosts`. Helpers read
 * this variable when called, so they work only after that start.
 */
let tolva: TestEngine;
afterEach(() => tolva.remove());

const DAY = 24 * 3600_000;
/**
 * The empty header must be given explicitly, because a call with `{}` counts as the owner's
 * browser, as `readKind({})` shows further down.
 */
const stranger = { cookie: '' };

/**
 * Turns `<url>/pair#code=abc` into `abc`. Each call stores a new code, so a test that wants to
 * reuse one has to keep the result.
 */
const printCode = () => createOwnerAddress(tolva.engine, tolva.url).replace(/.*#code=/, '');
const readKind = async (headers: Record<string, string>) =>
  (await tolva.call('GET', '/api/auth/session', undefined, headers)).body.kind;

/** Sends a request of another browser on this computer and returns its new cookies. */
async function pairBrowser(path: string, code: string, cookie = '') {
  const { status, body, headers } = await tolva.call('POST', path, { code }, { cookie });
  // Reduces `name=value; Path=/; HttpOnly` to `name=value`, the form that a request sends back. A
  // cookie that is being cleared shows up as `name=`.
  const cookies = headers.getSetCookie().map((line) => line.split(';', 1)[0] ?? '');
  return { status, body, cookies, lines: headers.getSetCookie() };
}

async function openOwnerBrowser(): Promise<string> {
  const { cookies } = await pairBrowser('/api/auth/owner', printCode());
  return cookies.find((one) => one.startsWith('tolva_owner_')) ?? '';
}

/** Signs in to an account in another browser on this computer, and returns its cookie. */
async function signInHere(accountId: string, cookie = ''): Promise<string> {
  // Unlike the printed codes, this one is made without `confirms`, so it opens a session and does
  // not turn the browser into the owner's.
  const pairing = { scopes: ['admin', 'client'], ttlMs: DAY };
  const { code } = createPairingCode(workspaceOf(tolva.engine, accountId), pairing);
  const { cookies } = await pairBrowser('/api/auth/pair', code, cookie);
  return cookies.find((one) => one.startsWith('tolva_session_')) ?? '';
}

/**
 * Moves the engine's clock through its control path, so expiry after days or months is tested
 * without waiting.
 */
const waitFor = (ms: number) => tolva.call('POST', '/__control', { do: 'advance', ms });

// The headers come from functions because `tolva` is not yet set when this table is built. The
// second row keeps the real cookie name and changes only its value.
test.each([
  ['without a cookie', () => stranger],
  ['with a made-up cookie', () => ({ cookie: tolva.ownerCookie.replace(/=.*/, '=made-up') })],
])('a request from this computer %s is a stranger’s', async (_, getHeaders) => {
  tolva = await TestEngine.start();
  const headers = getHeaders();
  expect(await readKind(headers)).toBe('anonymous');
  for (const path of ['bots', 'auth/codes-to-pass-on', 'events']) {
    expect((await tolva.call('GET', `/api/${path}`, undefined, headers)).status, path).toBe(401);
  }
  expect((await tolva.call('POST', '/api/auth/pairing', {}, headers)).status).toBe(401);
});

test('the cookie works neither at the address for other devices nor at a public name', async () => {
  tolva = await TestEngine.start({ hosts: ['tolva.example'] });
  const cookie = tolva.ownerCookie;
  // The forwarding header alone makes the request count as one from another device, although the
  // cookie is valid.
  expect(await readKind({ cookie, 'x-forwarded-for': '192.0.2.7' })).toBe('anonymous');
  for (const [host, status] of [
    ['localhost', 200],
    ['tolva.example', 401],
  ] as const) {
    // Connects to the same local address each time and varies only the Host header, so the name is
    // the sole reason for the different answers.
    const call = get(`${tolva.url}/api/bots`, { headers: { cookie, host } });
    const [answer]: IncomingMessage[] = await once(call, 'response');
    // Reads the unused body to its end, since an unread response would keep its connection
    // occupied.
    answer?.resume();
    expect(answer?.statusCode, host).toBe(status);
  }
});

test.runIf(hasIpv6)(
  'at [::1], where browsers look for localhost first, the cookie works too',
  async () => {
    tolva = await TestEngine.start();
    const { port, ownerCookie: cookie } = tolva;
    // The second row shows that coming from `::1` grants nothing without the cookie. The third
    // shows that an unknown host name is refused with 403 even with it.
    for (const [headers, status] of [
      [{ host: `localhost:${port}`, cookie }, 200],
      [{ host: `localhost:${port}` }, 401],
      [{ host: 'evil.test', cookie }, 403],
    ] as const) {
      const call = get({ host: '::1', port, path: '/api/bots', headers });
      const [answer]: IncomingMessage[] = await once(call, 'response');
      answer?.resume();
      expect(answer?.statusCode).toBe(status);
    }
  },
);

test('the printed address lets any number of browsers on this computer in, for a day', async () => {
  tolva = await TestEngine.start();
  const code = printCode();
  // Pages of earlier versions send the code of the address to the second path.
  for (const path of ['/api/auth/owner', '/api/auth/pair', '/api/auth/pair']) {
    const { cookies, lines } = await pairBrowser(path, code);
    const cookie = cookies.find((one) => one.startsWith('tolva_owner_')) ?? '';
    expect(await readKind({ cookie })).toBe('loopback');
    expect(lines.join()).toMatch(/tolva_owner_.*HttpOnly; SameSite=Lax/);
    const [, token = ''] = cookie.split('=');
    // Recent writes may still be only in the write-ahead log, so both files are searched for the
    // token. Just its hash may be stored.
    for (const file of ['tolva.db', 'tolva.db-wal']) {
      expect(readFileSync(join(tolva.folder, file)).includes(token)).toBe(false);
    }
  }
  // Printed codes last exactly one day, so one millisecond more is past the limit. The two paths
  // then refuse differently: the first with a flag, the second with 401.
  await waitFor(DAY + 1);
  expect((await pairBrowser('/api/auth/owner', code)).body).toEqual({ isOwnerBrowser: false });
  expect((await pairBrowser('/api/auth/pair', code)).status).toBe(401);
  // The owner opens the old address again.
  const again = await pairBrowser('/api/auth/owner', code, tolva.ownerCookie);
  // The browser is recognised by its cookie, which outlives the code, so the expired code does no
  // harm and no new cookie is set.
  expect(again).toMatchObject({ body: { isOwnerBrowser: true }, cookies: [] });
});

test('elsewhere, and in programs, the printed code gives one session', async () => {
  tolva = await TestEngine.start();
  const visitor = new TestVisitor(tolva);
  const code = printCode();
  // This refusal must not use up the code, because the same visitor pairs with it on the next
  // line.
  expect((await visitor.post('auth/owner', { code })).body).toEqual({ isOwnerBrowser: false });
  expect((await visitor.post('auth/pair', { code })).status).toBe(200);
  expect(await visitor.session()).toMatchObject({ kind: 'session', person: LOOPBACK_ACCOUNT });
  expect((await new TestVisitor(tolva).post('auth/pair', { code })).status).toBe(401);

  // With `cookie: false` the token comes in the body and no cookie is set. A program therefore
  // gets an ordinary session even on this computer.
  const program = { code: printCode(), cookie: false };
  const { body, headers } = await tolva.call('POST', '/api/auth/pair', program, stranger);
  expect(headers.getSetCookie()).toEqual([]);
  expect(await readKind({ authorization: `Bearer ${body.token}` })).toBe('session');
});

test('only a printed code opens the owner’s account without a question', async () => {
  tolva = await TestEngine.start();
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The account is the owner's, but the code lacks the `confirms` mark that `createOwnerAddress`
  // sets, and that is enough for a refusal.
  const { code } = createPairingCode(w, { scopes: ['admin', 'client'], ttlMs: DAY });
  const { body, cookies } = await pairBrowser('/api/auth/owner', code);
  expect([body, cookies]).toEqual([{ isOwnerBrowser: false }, []]);
});

test('an ended session does not keep the owner out', async () => {
  tolva = await TestEngine.start();
  const cookie = await signInHere(LOOPBACK_ACCOUNT);
  const { cookies } = await pairBrowser('/api/auth/owner', printCode(), cookie);
  // The empty value clears the session cookie in the browser. The next check makes sure that the
  // session itself has ended in the engine too.
  expect(cookies).toContain(`tolva_session_${tolva.port}=`);
  expect(findCaller(tolva.engine, cookie.replace(/.*=/, ''))).toBeNull();

  // A session that ends later leaves its cookie behind. The page then offers to continue without it.
  const later = await signInHere(LOOPBACK_ACCOUNT, tolva.ownerCookie);
  const both = { cookie: `${later}; ${tolva.ownerCookie}` };
  // Sent as the owner's browser without the session cookie, so the session counts as another
  // device and is ended.
  await tolva.call('POST', '/api/tolva-devices/revoke-others', {});
  // The browser is still noted as having a session, so it gets 401 and does not silently become
  // the owner. Signing out removes that note, after which the same two cookies give `loopback`.
  expect((await tolva.call('GET', '/api/auth/session', undefined, both)).status).toBe(401);
  const { body } = await tolva.call('GET', '/api/auth/owner', undefined, both);
  expect(body).toMatchObject({ isOwnerBrowser: true });
  await tolva.call('POST', '/api/auth/logout', undefined, both);
  expect(await readKind(both)).toBe('loopback');
});

test('the cookie lasts a year after the last visit', async () => {
  tolva = await TestEngine.start();
  const owner = { cookie: tolva.ownerCookie };
  const lazy = { cookie: await openOwnerBrowser() };
  for (const _ of [1, 2]) {
    // Two steps of 300 days make 600, more than the 365 that a cookie lasts. The visit on day 300
    // extends `owner` to day 665, while `lazy` ran out on day 365. Reading `lazy` inside the loop
    // would renew it and spoil the comparison.
    await waitFor(300 * DAY);
    expect(await readKind(owner)).toBe('loopback');
  }
  expect(await readKind(lazy)).toBe('anonymous');
});

test.each(['revoke-others', 'end-owner-browsers'])(
  '%s ends the owner’s other browsers, their streams and printed codes',
  async (action) => {
    tolva = await TestEngine.start();
    const other = { cookie: await openOwnerBrowser() };
    const code = printCode();
    const stream = await tolva.stream(undefined, other);
    // Signing out ends a session, not the owner's access, so this browser is still `loopback` when
    // the action below has to end it.
    await tolva.call('POST', '/api/auth/logout', undefined, other);
    expect(await readKind(other)).toBe('loopback');

    await tolva.call('POST', `/api/tolva-devices/${action}`, {});
    expect([await readKind(other), await readKind({})]).toEqual(['anonymous', 'loopback']);
    // No event matches this condition, so the promise can settle only when the stream breaks off.
    await expect(stream.next(({ kind }) => kind === 'never')).rejects.toThrow('ended');
    expect((await pairBrowser('/api/auth/owner', code)).body).toEqual({ isOwnerBrowser: false });
  },
);

test('“Sign out others” with a session keeps the owner’s cookie of the same browser', async () => {
  tolva = await TestEngine.start();
  // The session was opened without the owner's cookie, so that browser is not noted as signed in.
  // This is why the cookie alone still gives `loopback` at the end.
  const both = `${await signInHere(LOOPBACK_ACCOUNT)}; ${tolva.ownerCookie}`;
  for (const action of ['revoke-others', 'end-owner-browsers']) {
    const path = `/api/tolva-devices/${action}`;
    expect((await tolva.call('POST', path, {}, { cookie: both })).status).toBe(200);
  }
  expect(await readKind({})).toBe('loopback');
});

test('if everybody must sign in, the owner’s cookie does not count', async () => {
  tolva = await TestEngine.start();
  const cookie = await openOwnerBrowser();
  // Switched on after the cookie was issued, to show that the setting is checked on each request
  // and also disables existing cookies.
  tolva.engine.settings.needsSignIn = true;
  expect(await readKind({ cookie })).toBe('anonymous');
  const { body, cookies } = await pairBrowser('/api/auth/pair', printCode());
  expect(body).toHaveProperty('session');
  expect(cookies.join()).not.toContain('tolva_owner_');
});

// Browsers share cookies between ports, so a page of another port can set the session of its author.
test('on this computer, a session counts only if it was opened there', async () => {
  tolva = await TestEngine.start();
  const { engine, ownerCookie } = tolva;
  const visitor = new TestVisitor(tolva);
  await visitor.signIn('guest@tolva.test');
  const accountId = String((await visitor.session()).person);
  // Opens a valid session directly in the engine, so nothing notes a sign-in for a browser on this
  // computer.
  const { token } = openSession(engine, { accountId, scopes: ['client'], agent: '' });
  const planted = `tolva_session_${tolva.port}=${token}`;
  expect(await readKind({ cookie: `${planted}; ${ownerCookie}` })).toBe('loopback');
  // A page can also push the owner's cookie out, by setting many others.
  expect(await readKind({ cookie: planted })).toBe('anonymous');

  // The planted cookie still comes first under the same name. The engine has to pass over it and
  // find the session that was really opened here.
  const cookie = `${planted}; ${await signInHere(accountId, ownerCookie)}; ${ownerCookie}`;
  expect(await readKind({ cookie })).toBe('session');
});

// The cookie of a longer path comes first, and neither signing in nor signing out replaces it.
test('a made-up cookie keeps neither the owner nor a session out', async () => {
  tolva = await TestEngine.start();
  const name = `tolva_session_${tolva.port}`;
  // Both cookie names now appear twice in the header with the invalid value first, so a reader
  // that took only the first match would fail.
  const madeUp = `${name}=made-up; ${tolva.ownerCookie.replace(/=.*/, '=made-up')}`;
  const owner = { cookie: `${madeUp}; ${tolva.ownerCookie}` };
  expect(await readKind(owner)).toBe('loopback');

  const session = await signInHere(LOOPBACK_ACCOUNT, owner.cookie);
  const both = { cookie: `${madeUp}; ${session}; ${tolva.ownerCookie}` };
  expect(await readKind(both)).toBe('session');
  // Without a valid owner's cookie the session still counts, because it was opened on this
  // computer.
  expect(await readKind({ cookie: `${madeUp}; ${session}` })).toBe('session');
});
