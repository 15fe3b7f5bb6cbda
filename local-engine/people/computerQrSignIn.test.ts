/*
 * Plays both sides of a QR sign-in against a running engine: a remote computer that starts it and
 * polls by id, and a device that approves the code. The id and the code are separate, so the
 * approving side never needs the id and the waiting side collects with the id alone. Time is moved
 * through the engine's control route, because tickets expire by the engine's clock.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { LOOPBACK_ACCOUNT, openSession } from './sessions';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/** The request comes from another computer, because the engine's own needs no code. */
const remoteHeaders = { 'x-forwarded-for': '192.0.2.7', 'user-agent': 'Windows Chrome/1' };

const start = async () => {
  const { body } = await tolva.call('POST', '/api/cloud-auth/qr/start', {}, remoteHeaders);
  return body as { id: string; token: string };
};
const collect = (id: string) =>
  tolva.call('GET', `/api/cloud-auth/qr/status?id=${id}`, undefined, remoteHeaders);

/** Without HTTPS, browsers do not send the headers that tell a link from a script. */
const openLink = (id: string) =>
  tolva.call('GET', `/api/cloud-auth/qr/status?id=${id}`, undefined, {
    ...remoteHeaders,
    'user-agent': 'Mozilla/5.0 (Windows NT 10.0) Chrome/1',
  });
/**
 * Without headers the approval comes from the owner's browser on the engine's computer, which
 * needs no session. With the remote headers alone nobody is signed in, hence the 401 below.
 */
const approve = (token: string, headers = {}) =>
  tolva.call('POST', '/api/cloud-auth/qr/approve', { token }, headers);

const readSession = (cookie: string) =>
  tolva.call('GET', '/api/auth/session', undefined, { ...remoteHeaders, cookie });
const cookieOf = ({ headers }: { headers: Headers }) => headers.get('set-cookie') ?? '';

test('signs in a computer after its owner approves the QR code that it shows', async () => {
  const { id, token } = await start();
  expect(token).toMatch(/^[A-Za-z0-9_-]{16,}$/);
  const waiting = await collect(id);
  expect([waiting.body, cookieOf(waiting)]).toEqual([{ status: 'pending' }, '']);
  expect((await approve(token, remoteHeaders)).status).toBe(401);

  // With the spaces and small letters of a typed code.
  expect((await approve(token.toLowerCase().replaceAll('-', ' '))).status).toBe(200);
  expect(await approve(token)).toMatchObject({ status: 409, body: { code: 'qr_used' } });
  // Opening the address as a link is refused and gives no cookie. The ticket stays usable, as the
  // next calls show.
  const led = await openLink(id);
  expect([led.status, cookieOf(led)]).toEqual([403, '']);

  // If the response was lost, a repeated request gets a new session, and the lost one ends.
  const lost = cookieOf(await collect(id));
  // The second collection deletes the session of the first, so two answers never leave two valid
  // sessions.
  const kept = cookieOf(await collect(id));
  expect((await readSession(lost)).status).toBe(401);
  expect((await readSession(kept)).body).toMatchObject({
    scopes: ['admin', 'client'],
    trustedAt: expect.any(Number),
  });
  const { body } = await tolva.call('GET', '/api/tolva-devices');
  expect(body).toMatchObject({ devices: [{ label: 'Tolva · Chrome · Windows' }] });
  // The first collection shortens the ticket to 30 seconds and the repeat does not extend it, so
  // after 31 seconds it is gone.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 31_000 });
  expect((await collect(id)).status).toBe(410);
});

test('returns the session token to an app instead of setting a cookie', async () => {
  const { id, token } = await start();
  await approve(token);
  const app = { ...remoteHeaders, 'x-tolva-app': '1' };
  // The app header moves the token from the cookie to the body, and the app then sends it as a
  // bearer token.
  const answer = await tolva.call('GET', `/api/cloud-auth/qr/status?id=${id}`, undefined, app);
  expect(cookieOf(answer)).toBe('');
  const headers = { authorization: `Bearer ${answer.body.token}` };
  expect((await tolva.call('GET', '/api/bots', undefined, headers)).status).toBe(200);
});

test('a QR sign-in gets no more rights than the approving device has', async () => {
  // The phone's session has only the `client` scope and is not trusted; the computer must inherit
  // both limits.
  const phone = { accountId: LOOPBACK_ACCOUNT, scopes: ['client'], agent: '' };
  const { id, token } = await start();
  await approve(token, { authorization: `Bearer ${openSession(tolva.engine, phone).token}` });
  const { body } = await readSession(cookieOf(await collect(id)));
  expect(body).toMatchObject({ scopes: ['client'], trustedAt: null });
});

test('rejects a QR code that is unknown or older than five minutes', async () => {
  const { id, token } = await start();
  // A ticket is still valid at exactly 300,000 ms and ends one millisecond later.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 5 * 60_000 + 1 });
  const ended = { status: 410, body: { code: 'qr_expired' } };
  expect(await approve(token)).toMatchObject(ended);
  expect(await collect(id)).toMatchObject(ended);
  // An unknown code gets the same answer as an expired one, so the reply does not tell whether it
  // ever existed.
  expect(await approve('q'.repeat(20))).toMatchObject(ended);
});
