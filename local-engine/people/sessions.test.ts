import { afterEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { offerPairing } from './pairing';
import { LOOPBACK_ACCOUNT } from './sessions';

let tolva: TestEngine;
afterEach(() => tolva.remove());

async function pair(scopes = ['admin', 'client']): Promise<string> {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { code } = offerPairing(w, { scopes, ttlMs: 60_000 });
  const answer = await tolva.call('POST', '/api/auth/pair', { code, attemptId: 'first' });
  expect(answer.status).toBe(200);
  return answer.headers.get('set-cookie')?.split(';')[0] ?? '';
}

const status = async (cookie?: string) =>
  (await tolva.call('GET', '/api/bots', undefined, cookie ? { cookie } : {})).status;

test('without a cookie the loopback user is meant, with an ended one nobody', async () => {
  tolva = await TestEngine.start();
  expect(await status()).toBe(200);
  const cookie = await pair();
  expect(await status(cookie)).toBe(200);
  const { body } = await tolva.call('GET', '/api/auth/session', undefined, { cookie });
  expect(body).toMatchObject({ kind: 'session', scopes: ['admin', 'client'] });

  await tolva.call('POST', `/api/tolva-devices/${body.id}/revoke`, {});
  expect(await status(cookie)).toBe(401);
  expect((await tolva.call('GET', '/api/auth/session', undefined, { cookie })).status).toBe(401);
  expect(await status(cookie.replace(/=.*/, '=made-up'))).toBe(401);
});

test('a session ends with its time', async () => {
  tolva = await TestEngine.start();
  const cookie = await pair();
  await tolva.call('POST', '/__control', { do: 'advance', ms: 91 * 24 * 3600_000 });
  expect(await status(cookie)).toBe(401);
});

test('with sign-in switched on, nobody comes in without a code', async () => {
  tolva = await TestEngine.start({ needsSignIn: true });
  expect(await status()).toBe(401);
  const { body } = await tolva.call('GET', '/api/auth/session');
  expect(body).toMatchObject({ authenticated: false });
  expect(await status(await pair())).toBe(200);
});

test('a pairing code works once, and again for an attempt whose answer was lost', async () => {
  tolva = await TestEngine.start();
  const offer = await tolva.call('POST', '/api/auth/pairing', { scopes: ['client'] });
  const use = (attemptId: string, code = offer.body.code) =>
    tolva.call('POST', '/api/auth/pair', { code, attemptId });
  const typed = String(offer.body.code).toLowerCase().replace('-', ' ');
  expect((await use('mine', typed)).status).toBe(200);
  expect((await use('mine')).status).toBe(200);
  expect(await use('other')).toMatchObject({ status: 401, body: { code: 'pairing_invalid' } });
  expect(await use('other', 'AAAA-AAAA')).toMatchObject({ body: { code: 'pairing_code_wrong' } });
  const { body } = await tolva.call<{ sessions: unknown[] }>('GET', '/api/auth/sessions');
  expect(body.sessions).toHaveLength(1);

  const late = await tolva.call('POST', '/api/auth/pairing', { ttlMs: 1000 });
  await tolva.call('POST', '/__control', { do: 'advance', ms: 2000 });
  expect(await use('late', late.body.code)).toMatchObject({ body: { code: 'pairing_expired' } });
});

test('a session may not give rights that it does not have', async () => {
  tolva = await TestEngine.start();
  const cookie = await pair(['client']);
  const answer = await tolva.call('POST', '/api/auth/pairing', { scopes: ['admin'] }, { cookie });
  expect(answer.status).toBe(403);
});
