/*
 * Drives e-mail sign-in with an authenticator app over HTTP against a fresh engine for each test.
 * A mailed code is exchanged first, which gives either a cookie or a challenge; the challenge is
 * then answered with an app code or a backup code. Most calls carry a forwarded address, and the
 * calls that leave it out act as the owner.
 */
import { URI } from 'otpauth';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

const email = 'ada@example.test';
const remoteHeaders = { 'x-forwarded-for': '192.0.2.7' };
let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const post = (path: string, body: object, headers: Record<string, string> = remoteHeaders) =>
  tolva.call('POST', path, body, headers);

/**
 * Needs the start call first, because the code is read from the mail it sends. The answer holds a
 * session cookie or, once an app is connected, a challenge id.
 */
async function readMail() {
  await post('/api/auth/email/start', { email });
  return post('/api/auth/email/verify', { email, code: tolva.readMailedCode() });
}
const cookieOf = ({ headers }: { headers: Headers }) => ({
  ...remoteHeaders,
  cookie: headers.get('set-cookie') ?? '',
});

/** Connects an authenticator app that can show the code for any time. */
async function connectApp() {
  const session = cookieOf(await readMail());
  const ask = (path: string, body = {}) => post(`/api/tolva-passkeys/totp/${path}`, body, session);
  // The setup link carries the app's secret, so the test can compute codes itself.
  const app = URI.parse(String((await ask('setup')).body.otpauthUri));
  const codeIn = (ms: number) => {
    const timestamp = tolva.engine.clock.now() + ms;
    return 'period' in app ? app.generate({ timestamp }) : '';
  };
  // A code for an hour ahead must not complete the setup.
  expect((await ask('verify', { code: codeIn(3_600_000) })).body.code).toBe('invalid_totp_code');
  // Kept because completing the setup uses this code up.
  const seen = codeIn(0);
  const { body } = await ask('verify', { code: seen });
  return { ask, codeIn, seen, backupCodes: body.backupCodes as string[] };
}

test('e-mail sign-in also requires an authenticator or backup code, and each code works once', async () => {
  const { codeIn, seen, backupCodes } = await connectApp();
  const half = await readMail();
  expect(half.body).toMatchObject({ status: 'second_factor_pending' });
  expect(half.headers.get('set-cookie')).toBeNull();

  const { challengeId } = half.body;
  const finish = (code: string, id = challengeId) =>
    post('/api/auth/second-factor', { challengeId: id, code });
  // The refusal leaves the challenge in place, so the same id can be answered again below.
  expect(await finish(seen)).toMatchObject({
    status: 401,
    body: { code: 'invalid_totp_code' },
  });
  const done = await finish(codeIn(30_000));
  const session = await tolva.call('GET', '/api/auth/session', undefined, cookieOf(done));
  expect(session.body).toMatchObject({ kind: 'session', label: email });
  // Success has deleted the challenge, so this fails before the code is looked at.
  expect((await finish(codeIn(30_000))).body.code).toBe('second_factor_expired');

  const [spare = ''] = backupCodes;
  const typed = spare.toLowerCase().replace('-', ' ');
  const next = async () => (await readMail()).body.challengeId;
  expect((await finish(typed, await next())).status).toBe(200);
  // A new challenge is used, so the refusal comes from the spent backup code.
  expect((await finish(typed, await next())).status).toBe(401);
});

test('requesting new e-mails gives no further guesses at the authenticator code', async () => {
  await connectApp();
  const answers: number[] = [];
  for (let round = 0; round < 11; round += 1) {
    const { challengeId } = (await readMail()).body;
    // New addresses keep the sender limit of 20 out of play. The account's own limit of 10 fills
    // up, so round eleven gets 429.
    const headers = { 'x-forwarded-for': `192.0.2.${round}` };
    answers.push(
      (await post('/api/auth/second-factor', { challengeId, code: 'none' }, headers)).status,
    );
  }
  expect(answers).toEqual([...Array(10).fill(401), 429]);
});

test('e-mail alone signs in after the authenticator is disabled; the owner cannot set one up', async () => {
  const { ask, backupCodes } = await connectApp();
  const [first, second] = backupCodes;
  expect((await ask('setup', { code: first })).body.code).toBe('totp_enabled');
  await ask('disable', { code: second });
  expect((await readMail()).headers.get('set-cookie')).toContain('tolva_session');
  const owner = await tolva.call('GET', '/api/tolva-passkeys');
  expect(owner.body).toMatchObject({ recovery2fa: { totpAvailable: false, totpEnabled: false } });
  expect((await post('/api/tolva-passkeys/totp/setup', {}, {})).body.code).toBe('totp_unavailable');
});
