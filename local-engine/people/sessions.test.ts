/*
 * Tests how devices get, use and lose access, over HTTP against a real engine. Sessions come from
 * pairing codes or mailed codes and travel as a cookie or a bearer token; later requests then show
 * whether the session still counts. Calls without either act as the owner unless sign-in is
 * required, which is how several tests revoke or confirm a device from outside it. Time passes
 * only through the control call that advances the engine's clock, so expiry needs no waiting.
 */
import { once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import { afterEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { TestEngine, TestStream } from '../testEngine';
import { invite } from './accountInvites';
import { createPairingCode } from './pairing';
import { LOOPBACK_ACCOUNT } from './sessions';

/**
 * Started inside the tests rather than in a shared hook, because their settings differ.
 */
let tolva: TestEngine;
afterEach(() => tolva.remove());

/**
 * Makes the code directly in the owner's workspace, so it also works where sign-in is required and
 * no session exists yet.
 */
async function pair(scopes = ['admin', 'client']): Promise<string> {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { code } = createPairingCode(w, { scopes, ttlMs: 60_000 });
  const answer = await tolva.call('POST', '/api/auth/pair', { code, attemptId: 'first' });
  expect(answer.status).toBe(200);
  // Keeps only the name and value, as a Cookie header has no place for attributes such as Path.
  return answer.headers.get('set-cookie')?.split(';')[0] ?? '';
}

/**
 * Any protected path would do: 200 means that the caller was accepted, 401 that it was not.
 */
const status = async (cookie?: string) =>
  (await tolva.call('GET', '/api/bots', undefined, cookie ? { cookie } : {})).status;

test('a local request without a cookie acts as the owner, one with an ended session is rejected', async () => {
  tolva = await TestEngine.start();
  expect(await status()).toBe(200);
  const cookie = await pair();
  expect(await status(cookie)).toBe(200);
  const { body } = await tolva.call('GET', '/api/auth/session', undefined, { cookie });
  expect(body).toMatchObject({ kind: 'session', scopes: ['admin', 'client'], codesInLog: true });

  // Sent without the cookie, so the owner revokes the device, not the device itself.
  await tolva.call('POST', `/api/tolva-devices/${body.id}/revoke`, {});
  expect(await status(cookie)).toBe(401);
  expect((await tolva.call('GET', '/api/auth/session', undefined, { cookie })).status).toBe(401);
  // Keeps the cookie's name and replaces its value. An unknown token must not fall back to the
  // owner's rights either.
  expect(await status(cookie.replace(/=.*/, '=made-up'))).toBe(401);
});

test('rejects an expired session', async () => {
  tolva = await TestEngine.start();
  const cookie = await pair();
  // Sessions last 90 days, so 91 days is just past the end.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 91 * 24 * 3600_000 });
  expect(await status(cookie)).toBe(401);
});

test('requires a session when sign-in is switched on', async () => {
  tolva = await TestEngine.start({ needsSignIn: true });
  expect(await status()).toBe(401);
  // This path reports the missing session in its body, so a page can ask whether it must show the
  // sign-in.
  const { body } = await tolva.call('GET', '/api/auth/session');
  expect(body).toMatchObject({ authenticated: false });
  expect(await status(await pair())).toBe(200);
});

test('a pairing code works once, and again for a retry of the same attempt', async () => {
  tolva = await TestEngine.start();
  const offer = await tolva.call('POST', '/api/auth/pairing', { scopes: ['client'] });
  const use = (attemptId: string, code = offer.body.code) =>
    tolva.call('POST', '/api/auth/pair', { code, attemptId });
  // People may type the code in lower case and with a space for the dash.
  const typed = String(offer.body.code).toLowerCase().replace('-', ' ');
  expect((await use('mine', typed)).status).toBe(200);
  // The same attempt id marks a retry after a lost answer. Another id with the same code is
  // refused, and the retry must leave one session, not two.
  expect((await use('mine')).status).toBe(200);
  expect(await use('other')).toMatchObject({ status: 401, body: { code: 'pairing_invalid' } });
  expect(await use('other', 'AAAA-AAAA')).toMatchObject({ body: { code: 'pairing_code_wrong' } });
  const { body } = await tolva.call<{ sessions: unknown[] }>('GET', '/api/auth/sessions');
  expect(body.sessions).toHaveLength(1);

  const late = await tolva.call('POST', '/api/auth/pairing', { ttlMs: 1000 });
  await tolva.call('POST', '/__control', { do: 'advance', ms: 2000 });
  expect(await use('late', late.body.code)).toMatchObject({ body: { code: 'pairing_expired' } });
});

test('a session cannot grant rights that it does not have', async () => {
  tolva = await TestEngine.start();
  const cookie = await pair(['client']);
  // The new code would carry admin rights, which the asking session lacks.
  const answer = await tolva.call('POST', '/api/auth/pairing', { scopes: ['admin'] }, { cookie });
  expect(answer.status).toBe(403);
});

test('an app gets a session token, and opens the event stream with a single-use ticket', async () => {
  tolva = await TestEngine.start({ needsSignIn: true });
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { code } = createPairingCode(w, { scopes: ['client'], ttlMs: 60_000 });
  // With `cookie: false` the token comes in the body, for apps that keep it themselves.
  const paired = await tolva.call('POST', '/api/auth/pair', {
    code,
    label: 'Phone',
    cookie: false,
  });
  expect(paired.headers.get('set-cookie')).toBeNull();
  expect(paired.body).toMatchObject({
    session: { id: expect.any(String), label: 'Phone', expiresAt: expect.any(Number) },
    environment: { label: expect.any(String) },
  });

  const headers = { authorization: `Bearer ${paired.body.token}` };
  expect((await tolva.call('GET', '/api/bots', undefined, headers)).status).toBe(200);
  const ask = async () =>
    (await tolva.call('POST', '/api/auth/stream-ticket', {}, headers)).body.ticket;
  // The ticket in the address is the only proof of identity here, as no headers are sent.
  const address = `${tolva.url}/api/events?ticket=${await ask()}`;
  const stream = new TestStream();
  await stream.open(address, {});
  await stream.next(({ kind }) => kind === 'hello');
  // Opening the same address again fails because the first stream has used the ticket up.
  await expect(new TestStream().open(address, {})).rejects.toThrow('401');

  // Fetched before the sign-out and left unused, to show that an open ticket ends with its
  // session.
  const late = await ask();
  await tolva.call('POST', '/api/auth/logout', undefined, headers);
  // Waits for an event that is not expected, so the wait must end by the stream closing.
  await expect(stream.next(({ kind }) => kind === 'never')).rejects.toThrow('ended');
  const tooLate = new TestStream().open(`${tolva.url}/api/events?ticket=${late}`, {});
  await expect(tooLate).rejects.toThrow('401');
});

test('an app that signs in by e-mail gets a session token instead of a cookie', async () => {
  tolva = await TestEngine.start({ needsSignIn: true });
  const email = 'ada@example.org';
  await tolva.call('POST', '/api/auth/email/start', { email });
  // The app header outweighs `cookie: true` in the body.
  const answer = await tolva.call(
    'POST',
    '/api/auth/email/verify',
    { email, code: tolva.readMailedCode(), cookie: true },
    { 'x-tolva-app': '1' },
  );
  expect(answer.headers.get('set-cookie')).toBeNull();
  const headers = { authorization: `Bearer ${answer.body.token}` };
  expect((await tolva.call('GET', '/api/bots', undefined, headers)).status).toBe(200);
});

test('wrong pairing codes block only the address that sent them', async () => {
  tolva = await TestEngine.start();
  // Both senders share the first entry, so the last call can succeed only if the limit goes by the
  // final one.
  const from = (sender: string, code: string) =>
    tolva.call('POST', '/api/auth/pair', { code }, { 'x-forwarded-for': `made-up, ${sender}` });
  // Twenty wrong codes are the most a sender may try in ten minutes; the next is answered with
  // 429.
  for (let attempts = 0; attempts < 20; attempts += 1) {
    expect((await from('192.0.2.7', 'AAAA')).status).toBe(401);
  }
  expect(await from('192.0.2.7', 'AAAA')).toMatchObject({
    status: 429,
    body: { code: 'too_many_tries' },
  });
  const { body } = await tolva.call('POST', '/api/auth/pairing', {});
  expect((await from('192.0.2.8', String(body.code))).status).toBe(200);
});

// At localhost the 21 made-up senders share one count, so the last guess meets the limit of 20. At
// the configured host each sender has a count of one, and none is blocked.
test.each([
  ['localhost', 'do not count', [...Array(20).fill(401), 429]],
  ['tolva.example', 'count, because a proxy names them', Array(21).fill(401)],
])('at %s, the senders that a program on this computer names %s', async (host, _, expected) => {
  tolva = await TestEngine.start({ hosts: ['tolva.example'] });
  const answers: unknown[] = [];
  for (let guess = 0; guess < 21; guess += 1) {
    const headers = {
      'content-type': 'application/json',
      'x-forwarded-for': `192.0.2.${guess}`,
      host,
    };
    // Node's own request lets the test choose the Host header, on which the outcome depends.
    const call = request(`${tolva.url}/api/auth/pair`, { method: 'POST', headers });
    call.end('{"code":"AAAA"}');
    const [answer]: IncomingMessage[] = await once(call, 'response');
    // Discards the unread body, so that the connection is released.
    answers.push(answer?.resume().statusCode);
  }
  expect(answers).toEqual(expected);
});

test('requesting new e-mail codes does not reset the limit for wrong guesses', async () => {
  tolva = await TestEngine.start();
  const email = 'ada@example.test';
  const start = () => tolva.call('POST', '/api/auth/email/start', { email });
  const verify = (code: string, sender: string) =>
    tolva.call('POST', '/api/auth/email/verify', { email, code }, { 'x-forwarded-for': sender });
  // Each guess has its own sender, so only the limit of 10 for the e-mail address fills up. New
  // mails go out before guesses 0 and 5 without lowering it.
  for (let attempts = 0; attempts < 10; attempts += 1) {
    if (attempts % 5 === 0) await start();
    expect((await verify('wrong', `192.0.2.${attempts}`)).status).toBe(401);
  }
  await start();
  // Even the right code is refused, since the limit is checked before the code.
  expect((await verify(tolva.readMailedCode(), '192.0.2.99')).status).toBe(429);
  // Exactly 60 minutes is enough, because an attempt counts only while its age is below the
  // limit's time.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 3600_000 });
  await start();
  expect((await verify(tolva.readMailedCode(), '192.0.2.99')).status).toBe(200);
});

test('creates an account only for an invited e-mail address', async () => {
  tolva = await TestEngine.start({ isSignUpOpen: false });
  const email = 'ada@example.test';
  const start = () => tolva.call('POST', '/api/auth/email/start', { email });
  expect(await start()).toMatchObject({ status: 403, body: { code: 'invitation_needed' } });
  // Invited with a capital letter but signing in without one: the two must match.
  invite(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), 'Ada@example.test');
  const signIn = async () => {
    await start();
    const code = tolva.readMailedCode();
    return (await tolva.call('POST', '/api/auth/email/verify', { email, code })).status;
  };
  expect(await signIn()).toBe(200);
  // The account remains after its invitation has expired.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 30 * 24 * 3600_000 });
  expect(await signIn()).toBe(200);
});

test('a new device needs a confirmation, and cannot confirm itself', async () => {
  tolva = await TestEngine.start();
  const offer = await tolva.call('POST', '/api/auth/pairing', { scopes: ['admin', 'client'] });
  const code = String(offer.body.code);
  expect(code).toMatch(/^[A-Za-z0-9_-]{6,15}$/);
  const paired = await tolva.call('POST', '/api/auth/pair', { code });
  const cookie = paired.headers.get('set-cookie') ?? '';
  const path = '/api/tolva-devices';
  // Without headers this is the owner's view, with the cookie the device's own. Only one device is
  // paired, so the first entry is the new one.
  const read = async (headers = {}) =>
    (await tolva.call<{ devices: object[] }>('GET', path, undefined, headers)).body.devices[0];
  const confirm = (headers = {}) =>
    tolva.call('POST', `${path}/${paired.body.id}/confirm`, { confirmed: true }, headers);

  // The owner recognises the device by the last four characters of its pairing code: for ABCD-EFGH
  // that is EFGH.
  const asked = { isNew: true, trustedAt: null, confirmationCode: code.slice(-4) };
  // Refused although the session has the admin scope, since rights alone do not make a device
  // trusted.
  expect(await confirm({ cookie })).toMatchObject({ status: 403, body: { code: 'not_trusted' } });
  expect(await read({ cookie })).not.toHaveProperty('isNew');
  expect(await read()).toMatchObject(asked);
  expect((await confirm()).status).toBe(200);
  expect(await read()).not.toHaveProperty('isNew');
});

test('when sign-in is required, the first device is trusted without a confirmation', async () => {
  tolva = await TestEngine.start({ needsSignIn: true });
  // The awaits run one after the other, so the first session exists before the second is opened.
  const [first, second] = [await pair(), await pair()];
  const isTrusted = async (cookie: string) =>
    (await tolva.call('GET', '/api/auth/session', undefined, { cookie })).body.trustedAt !== null;
  expect([await isTrusted(first), await isTrusted(second)]).toEqual([true, false]);
});

test('removing a device closes its event stream and aborts its running requests', async () => {
  tolva = await TestEngine.start();
  const cookie = await pair(['client']);
  const { body } = await tolva.call('GET', '/api/auth/session', undefined, { cookie });
  const stream = await tolva.stream(undefined, { cookie });
  await stream.next(({ kind }) => kind === 'hello');
  const { id, threadId } = await tolva.mainBot();
  const message = JSON.stringify({ threadId, text: 'too late', sendId: 'one' });
  const path = `/api/bots/${id}/messages`;
  // The text is plain ASCII, so its length in characters is also its length in bytes.
  const headers = { cookie, 'content-length': message.length, expect: '100-continue' };
  const call = request(tolva.url + path, { method: 'POST', headers });
  // Listens before anything is sent, because an error event without a listener would be thrown.
  const failure = new Promise((resolve) => call.once('error', resolve));
  call.flushHeaders();
  // The server has taken the request's headers once this arrives, so the request is running when
  // the device is removed.
  await once(call, 'continue');
  // Holds back the last byte. The server is still waiting for the body when the session ends, and
  // the message must not be stored.
  call.write(message.slice(0, -1));

  await tolva.call('POST', `/api/tolva-devices/${body.id}/revoke`, {});
  await expect(stream.next(({ kind }) => kind === 'never')).rejects.toThrow('ended');
  await failure;
  expect(JSON.stringify(await tolva.messages())).not.toContain('too late');
});

test('a device can remove itself and gets a successful response', async () => {
  tolva = await TestEngine.start();
  const cookie = await pair();
  const { body } = await tolva.call('GET', '/api/auth/session', undefined, { cookie });
  const path = `/api/tolva-devices/${body.id}/revoke`;
  // Ending a session aborts its open requests, except for the response that reports the removal.
  expect((await tolva.call('POST', path, {}, { cookie })).status).toBe(200);
  expect(await status(cookie)).toBe(401);
});
