import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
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

/** As the page at `localhost` asks: no browser makes a passkey for an IP address. */
async function ask(path: string, body: object, headers: Record<string, string> = {}) {
  const answer = await fetch(`${device.origin}/api/tolva-passkeys/${path}`, {
    method: 'POST',
    headers: { origin: device.origin, ...headers },
    body: JSON.stringify(body),
  });
  const cookie = answer.headers.get('set-cookie') ?? '';
  return { status: answer.status, body: await answer.json(), cookie };
}

async function register(by = device, label = 'Laptop') {
  const { challengeId, options } = (await ask('register/options', { label })).body;
  const response = by.register(options);
  return ask('register/verify', { label, challengeId, response });
}

const digestOf = (context: object, action = 'access_all') =>
  createHash('sha256').update(JSON.stringify({ action, context })).digest('hex');
const rightDigest = () => digestOf({ botId, target: 'full' });

async function confirm(actionDigest: string, by = device) {
  const action = { action: 'access_all', actionDigest };
  const { challengeId, options } = (await ask('auth/options', action)).body;
  const answer = { ...action, challengeId, response: by.confirm(options) };
  return { first: await ask('auth/verify', answer), again: await ask('auth/verify', answer) };
}

const grantOf = (token?: unknown, digest = rightDigest()) => ({
  ...(typeof token === 'string' && {
    'x-tolva-step-up-token': token,
    'x-tolva-step-up-digest': digest,
  }),
});
const widen = (token?: unknown, digest = rightDigest()) =>
  tolva.call('POST', `/api/bots/${botId}/access-all`, { enabled: true }, grantOf(token, digest));

test('all rights are given without a passkey only while the account has none', async () => {
  expect((await widen()).status).toBe(200);
  expect((await register()).status).toBe(200);
  expect(await widen()).toMatchObject({ status: 403, body: { code: 'step_up_needed' } });

  const { first, again } = await confirm(rightDigest());
  expect(first.status).toBe(200);
  expect(again).toMatchObject({ status: 403, body: { code: 'passkey_refused' } });
  const { stepUpToken } = first.body;
  expect((await widen(stepUpToken)).status).toBe(200);
  expect((await widen(stepUpToken)).status).toBe(403);

  await ask(`${device.id}/revoke`, {});
  const { body } = await tolva.call('GET', '/api/tolva-passkeys');
  expect(body).toMatchObject({
    recovery2fa: { passkeyEnabled: false },
    items: [{ label: 'Laptop', revokedAt: expect.any(String), lastUsedAt: expect.any(String) }],
  });
  expect((await widen()).status).toBe(200);
});

test('a bot or thread that shall stop asking is confirmed too, fewer rights never are', async () => {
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
  const { stepUpToken } = (await confirm(rightDigest())).first.body;
  expect((await change('full', '', stepUpToken)).status).toBe(200);
  expect((await change('full', thread)).status).toBe(200);
  expect((await change('ask', thread)).status).toBe(200);
  expect((await change('ask')).status).toBe(200);
  expect((await change('full', thread)).status).toBe(403);
});

test('a yes opens only what it was given for, and not for long', async () => {
  await register();
  const other = digestOf({ botId: 'another', target: 'full' });
  const forOther = (await confirm(other)).first.body.stepUpToken;
  expect((await widen(forOther, other)).status).toBe(403);
  expect((await widen(forOther)).status).toBe(403);

  const late = (await confirm(rightDigest())).first.body.stepUpToken;
  await tolva.call('POST', '/__control', { do: 'advance', ms: 3 * 60_000 });
  expect((await widen(late)).status).toBe(403);
});

test('only a known device on the page of this engine can confirm', async () => {
  await register();
  const stranger = new TestAuthenticator(device.origin);
  expect((await confirm(rightDigest(), stranger)).first.status).toBe(403);

  const foreign = new TestAuthenticator('http://localhost:1');
  expect(await register(foreign)).toMatchObject({ status: 403, body: { code: 'passkey_refused' } });

  await ask(`${device.id}/revoke`, {});
  expect(await ask('auth/options', { action: 'access_all' })).toMatchObject({
    status: 409,
    body: { code: 'no_passkeys' },
  });
});

test('a passkey lets an empty browser in, and nothing else does without a session', async () => {
  const away = { 'x-forwarded-for': '192.0.2.7' };
  const login = { action: 'login' };
  const begin = () => ask('auth/options', login, away);
  expect(await begin()).toMatchObject({ status: 409, body: { code: 'no_passkeys' } });
  await register();
  expect((await ask('auth/options', { action: 'access_all' }, away)).status).toBe(401);

  const signIn = async (by: TestAuthenticator) => {
    const { challengeId, options } = (await begin()).body;
    expect(options.allowCredentials).toEqual([]);
    const answer = { ...login, challengeId, response: by.confirm(options) };
    return { answer, done: await ask('auth/verify', answer, away) };
  };
  const stranger = (await signIn(new TestAuthenticator(device.origin))).done;
  expect(stranger).toMatchObject({ status: 403, body: { code: 'unknown_credential' }, cookie: '' });
  const { answer, done } = await signIn(device);
  const session = await tolva.call('GET', '/api/auth/session', undefined, {
    ...away,
    cookie: done.cookie,
  });
  expect(session.body).toMatchObject({ scopes: ['admin', 'client'], trustedAt: null });
  expect((await ask('auth/verify', answer, away)).status).toBe(403);

  // A yes to something else signs nobody in.
  const other = (await ask('auth/options', { action: 'access_all' })).body;
  const response = device.confirm(other.options);
  const misused = { ...login, challengeId: other.challengeId, response };
  expect(await ask('auth/verify', misused, away)).toMatchObject({ status: 403, cookie: '' });
});

test('all other devices are put out only by a passkey, and only those that were listed', async () => {
  const device = { accountId: LOOPBACK_ACCOUNT, scopes: ['client'], agent: '' };
  const listed = [1, 2].map(() => openSession(tolva.engine, device).id).sort();
  await register();
  const digest = digestOf({ deviceIds: listed }, 'revoke_all_devices');
  const endAll = (token?: unknown) =>
    tolva.call('POST', '/api/tolva-devices/revoke-others', {}, grantOf(token, digest));
  expect(await endAll()).toMatchObject({ status: 403, body: { code: 'step_up_needed' } });
  const { stepUpToken } = (await confirm(digest)).first.body;
  expect(await endAll(stepUpToken)).toMatchObject({ status: 200, body: { revoked: 2 } });
});
