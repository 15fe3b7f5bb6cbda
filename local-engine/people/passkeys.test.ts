/*
 * Exercises passkeys over HTTP against a fresh engine for each test, with a software authenticator
 * in place of a browser. The helpers run the two-step exchanges: they fetch options, let the
 * authenticator answer, and send the answer back. A successful confirmation yields a step-up
 * token, which a test then presents with the digest of the action, either in headers or as
 * `stepUpGrant` in the body. Some tests also open sessions directly in the engine, to act as a
 * device other than the engine's computer.
 */
import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { addPasskey } from './passkeys';
import { LOOPBACK_ACCOUNT, openSession } from './sessions';
import { TestAuthenticator } from './testAuthenticator';

let tolva: TestEngine;
let device: TestAuthenticator;
let botId: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  device = new TestAuthenticator(`http://localhost:${tolva.port}`);
  botId = (await tolva.mainBot()).id;
});
afterEach(() => tolva.remove());

/**
 * Sends requests like the page at `localhost`, because browsers create no passkeys for IP
 * addresses.
 */
async function ask(path: string, body: object, headers: Record<string, string> = {}) {
  // The given headers are spread last, so a test can add a session's authorization or replace the
  // defaults.
  const answer = await fetch(`${device.origin}/api/tolva-passkeys/${path}`, {
    method: 'POST',
    headers: { cookie: tolva.ownerCookie, origin: device.origin, ...headers },
    body: JSON.stringify(body),
  });
  const cookie = answer.headers.get('set-cookie') ?? '';
  return { status: answer.status, body: await answer.json(), cookie };
}

/**
 * The default for `by` is evaluated at each call, so it is the authenticator that `beforeEach`
 * made for the current test.
 */
async function register(by = device, label = 'Laptop') {
  const { challengeId, options } = (await ask('register/options', { label })).body;
  const response = by.register(options);
  return ask('register/verify', { label, challengeId, response });
}

/**
 * Must give the same text as `requireStepUp` before hashing: `action` first, then `context`, with
 * the context's keys in the engine's order. The digests are compared as strings, so a different
 * key order would be refused like a different action.
 */
const digestOf = (context: object, action = 'access_all') =>
  createHash('sha256').update(JSON.stringify({ action, context })).digest('hex');
/**
 * A function, because `botId` has no value until `beforeEach` has run.
 */
const rightDigest = () => digestOf({ botId, target: 'full' });

/**
 * Sends the identical answer twice. The first call uses up the challenge, so `again` shows what a
 * replay gets.
 */
async function confirm(actionDigest: string, by = device, headers = {}) {
  const action = { action: 'access_all', actionDigest };
  const { challengeId, options } = (await ask('auth/options', action, headers)).body;
  const answer = { ...action, challengeId, response: by.confirm(options) };
  const verify = () => ask('auth/verify', answer, headers);
  return { first: await verify(), again: await verify() };
}

/**
 * Opens the session directly, without a sign-in. Requests with it have a session id, so the
 * exceptions for the engine's computer don't apply to them.
 */
const headersOf = (isTrusted: boolean) => {
  const phone = { accountId: LOOPBACK_ACCOUNT, scopes: ['admin', 'client'], agent: '', isTrusted };
  return { authorization: `Bearer ${openSession(tolva.engine, phone).token}` };
};

/**
 * Without a token this adds no headers at all, so the request looks like one from a page that
 * never asked for a confirmation.
 */
const grantOf = (token?: unknown, digest = rightDigest()) => ({
  ...(typeof token === 'string' && {
    'x-tolva-step-up-token': token,
    'x-tolva-step-up-digest': digest,
  }),
});
const grantFullAccess = (token?: unknown, digest = rightDigest()) =>
  tolva.call('POST', `/api/bots/${botId}/access-all`, { enabled: true }, grantOf(token, digest));

test('full access for a bot requires a passkey confirmation while the account has a passkey', async () => {
  // The account has no passkey yet, so `requireStepUp` returns before it looks at a grant.
  expect((await grantFullAccess()).status).toBe(200);
  expect((await register()).status).toBe(200);
  expect(await grantFullAccess()).toMatchObject({ status: 403, body: { code: 'step_up_needed' } });

  const { first, again } = await confirm(rightDigest());
  expect(first.status).toBe(200);
  expect(again).toMatchObject({ status: 403, body: { code: 'passkey_refused' } });
  const { stepUpToken } = first.body;
  expect((await grantFullAccess(stepUpToken)).status).toBe(200);
  // The call before has consumed the token, although its digest still matches.
  expect((await grantFullAccess(stepUpToken)).status).toBe(403);

  // No proof is sent, and none is needed here, unlike in the later test that revokes with the
  // headers of a session.
  await ask(`${device.id}/revoke`, {});
  const { body } = await tolva.call('GET', '/api/tolva-passkeys');
  // A revoked passkey stays in the list as history. Its `lastUsedAt` comes from the confirmation
  // above, since registering does not set it.
  expect(body).toMatchObject({
    recovery2fa: { passkeyEnabled: false },
    items: [{ label: 'Laptop', revokedAt: expect.any(String), lastUsedAt: expect.any(String) }],
  });
  expect((await grantFullAccess()).status).toBe(200);
});

test('switching approvals off for a bot or thread requires a passkey, switching them on does not', async () => {
  await register();
  const { id, threadId } = await tolva.mainBot();
  const change = (approvalMode: string, path = '', token?: unknown) =>
    tolva.call('PATCH', `/api/bots/${id}${path}`, { approvalMode }, grantOf(token));
  const thread = `/tasks/${threadId}`;
  expect((await change('edits')).status).toBe(200);
  for (const mode of ['full', 'auto']) {
    expect(await change(mode)).toMatchObject({ status: 403, body: { code: 'step_up_needed' } });
    expect((await change(mode, thread)).status).toBe(403);
  }
  // This is the same digest as for the access-all switch: setting the mode to `full` counts as the
  // same action on the same bot.
  const { stepUpToken } = (await confirm(rightDigest())).first.body;
  expect((await change('full', '', stepUpToken)).status).toBe(200);
  // No token is needed, because the bot itself already has full access and the thread gains
  // nothing beyond it. Once the bot is back at `ask`, the same change is refused again below.
  expect((await change('full', thread)).status).toBe(200);
  expect((await change('ask', thread)).status).toBe(200);
  expect((await change('ask')).status).toBe(200);
  expect((await change('full', thread)).status).toBe(403);
});

test('a passkey confirmation is valid only for its own action and only for a short time', async () => {
  await register();
  const other = digestOf({ botId: 'another', target: 'full' });
  const forOther = (await confirm(other)).first.body.stepUpToken;
  // The grant is consistent in itself but its digest is not that of this request, so it fails
  // before the token is consumed. The next line sends the right digest with the same token, which
  // then fails because its purpose contains the other digest.
  expect((await grantFullAccess(forOther, other)).status).toBe(403);
  expect((await grantFullAccess(forOther)).status).toBe(403);

  const late = (await confirm(rightDigest())).first.body.stepUpToken;
  // Three minutes exceed the token's lifetime of two: it expires at 120,000 ms, and the clock then
  // stands at 180,000 ms or later.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 3 * 60_000 });
  expect((await grantFullAccess(late)).status).toBe(403);
});

test('rejects confirmations with an unknown or revoked passkey or from another origin', async () => {
  await register();
  const stranger = new TestAuthenticator(device.origin);
  expect((await confirm(rightDigest(), stranger)).first.status).toBe(403);

  // The host is the same, so the passkey's site is still `localhost`; only the port differs. This
  // shows that the whole origin is checked and not just the host name.
  const foreign = new TestAuthenticator('http://localhost:1');
  expect(await register(foreign)).toMatchObject({ status: 403, body: { code: 'passkey_refused' } });

  await ask(`${device.id}/revoke`, {});
  expect(await ask('auth/options', { action: 'access_all' })).toMatchObject({
    status: 409,
    body: { code: 'no_passkeys' },
  });
});

test('without a session, a passkey can sign in but confirm no other action', async () => {
  // An expired session never counts as the owner's, even at the engine's computer.
  const remoteHeaders = { authorization: 'Bearer none' };
  const login = { action: 'login' };
  const begin = () => ask('auth/options', login, remoteHeaders);
  expect(await begin()).toMatchObject({ status: 409, body: { code: 'no_passkeys' } });
  await register();
  expect((await ask('auth/options', { action: 'access_all' }, remoteHeaders)).status).toBe(401);

  const signIn = async (by: TestAuthenticator) => {
    const { challengeId, options } = (await begin()).body;
    // An empty list lets the browser offer whichever passkeys it holds, and tells a stranger
    // nothing about those registered here.
    expect(options.allowCredentials).toEqual([]);
    const answer = { ...login, challengeId, response: by.confirm(options) };
    return { answer, done: await ask('auth/verify', answer, remoteHeaders) };
  };
  // The credential id belongs to no account, so the sign-in stops before the challenge is even
  // checked. The empty cookie shows that no session was opened.
  const stranger = (await signIn(new TestAuthenticator(device.origin))).done;
  expect(stranger).toMatchObject({ status: 403, body: { code: 'unknown_credential' }, cookie: '' });
  const { answer, done } = await signIn(device);
  const { cookie } = done;
  const session = await tolva.call('GET', '/api/auth/session', undefined, { cookie });
  const rights = { scopes: ['admin', 'client'], trustedAt: expect.any(Number) };
  expect(session.body).toMatchObject(rights);
  // Here the passkey is known, but its challenge was used up by the successful sign-in.
  expect((await ask('auth/verify', answer, remoteHeaders)).status).toBe(403);

  // The confirmation of another action does not sign in.
  const other = (await ask('auth/options', { action: 'access_all' })).body;
  const response = device.confirm(other.options);
  const reusedLogin = { ...login, challengeId: other.challengeId, response };
  expect(await ask('auth/verify', reusedLogin, remoteHeaders)).toMatchObject({
    status: 403,
    cookie: '',
  });
});

test('signing out all other devices requires a passkey confirmation for exactly those devices', async () => {
  // Hides the authenticator of the same name within this test. `register` and `confirm` still use
  // the outer one.
  const device = { accountId: LOOPBACK_ACCOUNT, scopes: ['client'], agent: '' };
  // Sorted, because the digest covers the ids as an ordered array: the same two ids the other way
  // round would give another digest.
  const listed = [1, 2].map(() => openSession(tolva.engine, device).id).sort();
  await register();
  const digest = digestOf({ deviceIds: listed }, 'revoke_all_devices');
  const endAll = (token?: unknown) =>
    tolva.call('POST', '/api/tolva-devices/revoke-others', {}, grantOf(token, digest));
  expect(await endAll()).toMatchObject({ status: 403, body: { code: 'step_up_needed' } });
  const { stepUpToken } = (await confirm(digest)).first.body;
  expect(await endAll(stepUpToken)).toMatchObject({ status: 200, body: { revoked: 2 } });
});

test('removing a passkey requires a passkey confirmation, which also confirms the device', async () => {
  await register();
  // The session starts unconfirmed, so the `trustedAt` at the end must have been set during this
  // test.
  const headers = headersOf(false);
  const revoke = (stepUpGrant?: object) => ask(`${device.id}/revoke`, { stepUpGrant }, headers);
  const refused = { status: 403, body: { code: 'step_up_needed' } };
  expect(await revoke()).toMatchObject(refused);
  const digest = digestOf({ passkeyId: device.id }, 'revoke_passkey');
  const other = rightDigest();
  const forOther = (await confirm(other, device, headers)).first.body.stepUpToken;
  // The token is valid, but for full access. The engine computes the digest of `revoke_passkey`
  // itself and does not rely on the one that was sent.
  expect(await revoke({ token: forOther, digest: other })).toMatchObject(refused);
  const { stepUpToken: token } = (await confirm(digest, device, headers)).first.body;
  expect((await revoke({ token, digest })).status).toBe(200);
  const { body } = await tolva.call('GET', '/api/auth/session', undefined, headers);
  expect(body).toMatchObject({ trustedAt: expect.any(Number) });
});

test('adding a passkey or changing the authenticator requires a passkey confirmation', async () => {
  const headers = headersOf(true);
  const options = (stepUpGrant?: object) => ask('register/options', { stepUpGrant }, headers);
  // Without a passkey or an authenticator there is nothing to prove ownership with, so the session
  // is enough for the first one.
  expect((await options()).status).toBe(200);
  await register();
  const refused = { status: 403, body: { code: 'step_up_needed' } };
  expect(await options()).toMatchObject(refused);
  expect(await ask('totp/setup', {}, headers)).toMatchObject(refused);
  expect(await ask('totp/disable', {}, headers)).toMatchObject(refused);
  // The context is empty, but it is still part of the hashed text:
  // `{"action":"add_passkey","context":{}}`.
  const digest = digestOf({}, 'add_passkey');
  const { stepUpToken: token } = (await confirm(digest, device, headers)).first.body;
  expect((await options({ token, digest })).status).toBe(200);
});

test('passkeys of another domain do not lock out the owner at the engine’s computer', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const facts = { label: 'Phone', publicKey: '', counter: 0, transports: [], isBackedUp: false };
  // Stored directly, because the page at `localhost` could not register a passkey for another
  // host. The empty public key does no harm, as no response is verified against it.
  addPasskey(w, 'elsewhere', { ...facts, rpId: 'tolva.example', createdAt: 1 });
  const grantFullAccessFrom = (headers: object) =>
    tolva.call('POST', `/api/bots/${botId}/access-all`, { enabled: true }, { ...headers });
  expect((await grantFullAccessFrom(headersOf(true))).status).toBe(403);
  // Without a session, only passkeys for the requested host count, and there are none. The session
  // above is refused because for it any valid passkey of the account counts.
  expect((await grantFullAccessFrom({})).status).toBe(200);
  await register();
  // Now a passkey exists that works at this computer, so the exception ends and the owner has to
  // confirm here too.
  expect((await grantFullAccessFrom({})).status).toBe(403);
});
