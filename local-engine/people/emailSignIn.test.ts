import { type TOTP, URI } from 'otpauth';
import { afterEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../context';
import { parseMailSender } from '../integrations/mail/mailer';
import { TestMailServer } from '../integrations/mail/testMailServer';
import { TestEngine } from '../testEngine';
import { invite } from './accountInvites';
import { inviteByCommand } from './inviteByCommand';
import { LOOPBACK_ACCOUNT } from './sessions';
import { TestVisitor } from './testVisitor';

let tolva: TestEngine;
afterEach(() => tolva.remove());

const ada = 'ada@example.test';

/** A browser on the public page. */
class Visitor extends TestVisitor {
  constructor() {
    super(tolva);
  }

  start = (email: string, inviteCode?: string) =>
    this.post('cloud-auth/email/start', { email, inviteCode });

  redeem = (inviteCode: string) => this.post('cloud-auth/invite/redeem', { inviteCode });

  async prove(email: string, inviteCode?: string, code?: string) {
    const { challengeId } = (await this.start(email, inviteCode)).body;
    const body = { challengeId, email, code: code ?? tolva.readMailedCode() };
    return this.post('cloud-auth/email/verify', body);
  }

  access = async () => (await this.call('GET', 'cloud-auth/session')).body;
}

const owner = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
const stranger = { authenticated: false, inviteEntitled: false, inviteRevoked: false };

test('an invited address can sign in only with the code from its e-mail', async () => {
  tolva = await TestEngine.start({ isSignUpOpen: false });
  const visitor = new Visitor();
  const refused = { status: 403, body: { code: 'invite_code_required' } };
  expect(await visitor.start(ada)).toMatchObject(refused);
  const isOffered = async () => (await visitor.call('GET', 'cloud-auth/email')).body.isOffered;
  expect(await isOffered()).toBe(false);
  invite(owner(), ada);
  expect(await isOffered()).toBe(true);
  const wrong = { status: 401, body: { code: 'invalid_otp_code' } };
  expect(await visitor.prove(ada, undefined, 'none')).toMatchObject(wrong);
  expect(await visitor.access()).toEqual(stranger);
  expect((await visitor.prove(ada)).status).toBe(200);
  expect(await visitor.access()).toMatchObject({ authenticated: true, inviteEntitled: true });
  expect(await visitor.isSignedIn()).toBe(true);
  expect(await isOffered()).toBe(true);
});

test('reports before the sign-in whether codes are sent by e-mail or written to the log', async () => {
  tolva = await TestEngine.start();
  const readCodeDelivery = async () =>
    (await new Visitor().call('GET', 'cloud-auth/email')).body.sentBy;
  expect(await readCodeDelivery()).toBe('log');
  vi.spyOn(tolva.engine.mailer, 'sendsMail', 'get').mockReturnValue(true);
  expect(await readCodeDelivery()).toBe('mail');
});

test('requires a new code after five wrong guesses', async () => {
  tolva = await TestEngine.start();
  const visitor = new Visitor();
  const { challengeId } = (await visitor.start(ada)).body;
  const verifyCode = async (code: string) =>
    (await visitor.call('POST', 'cloud-auth/email/verify', { challengeId, email: ada, code })).body;
  for (let guess = 0; guess < 5; guess += 1) {
    expect(await verifyCode('none')).toMatchObject({ code: 'invalid_otp_code' });
  }
  expect(await verifyCode(tolva.readMailedCode())).toMatchObject({ code: 'challenge_missing' });
  expect((await visitor.prove(ada)).status).toBe(200);
});

test('an invite code admits one person, with any e-mail address', async () => {
  tolva = await TestEngine.start({ isSignUpOpen: false });
  const code = invite(owner(), ada);
  const [visitor, other] = [new Visitor(), new Visitor()];
  expect(await visitor.redeem(code)).toMatchObject({ status: 401 });
  expect((await visitor.prove('home@example.test', code)).body).toMatchObject({ ok: true });
  // This person has proven the e-mail address, but has no invitation yet.
  expect(await visitor.access()).toEqual({ ...stranger, authenticated: true });
  expect((await visitor.call('GET', 'auth/session')).body).toMatchObject({ authenticated: false });
  expect(await visitor.isSignedIn()).toBe(false);
  expect(await visitor.redeem('TOLVA-AAAA-AAAA')).toMatchObject({
    body: { code: 'invite_code_invalid' },
  });
  expect((await visitor.redeem(code.toLowerCase())).status).toBe(200);
  expect(await visitor.isSignedIn()).toBe(true);
  // The response can get lost, so the same browser may redeem the code again.
  expect((await visitor.redeem(code)).status).toBe(200);

  const used = { status: 409, body: { code: 'invite_code_already_redeemed' } };
  expect(await other.start('other@example.test', code)).toMatchObject(used);
  expect(await other.start(ada)).toMatchObject({ status: 403 });
});

test('an account with an authenticator app also needs its code on the public page', async () => {
  tolva = await TestEngine.start();
  const visitor = new Visitor();
  await visitor.prove(ada);
  const setup = await visitor.call('POST', 'tolva-passkeys/totp/setup', {});
  const app = URI.parse(String(setup.body.otpauthUri)) as TOTP;
  const codeIn = (ms: number) => app.generate({ timestamp: tolva.engine.clock.now() + ms });
  await visitor.call('POST', 'tolva-passkeys/totp/verify', { code: codeIn(0) });

  const again = new Visitor();
  const { challengeId, status } = (await again.prove(ada)).body;
  expect(status).toBe('second_factor_pending');
  expect(await again.isSignedIn()).toBe(false);
  await again.call('POST', 'auth/second-factor', { challengeId, code: codeIn(30_000) });
  expect(await again.isSignedIn()).toBe(true);
});

test('rejects an expired invitation', async () => {
  tolva = await TestEngine.start({ isSignUpOpen: false });
  const code = invite(owner(), ada);
  await tolva.call('POST', '/__control', { do: 'advance', ms: 15 * 24 * 3600_000 });
  const visitor = new Visitor();
  expect(await visitor.start(ada)).toMatchObject({ body: { code: 'invite_code_required' } });
  expect(await visitor.start(ada, code)).toMatchObject({ body: { code: 'invite_code_expired' } });
});

test('the owner invites and removes a person by command while the engine runs', async () => {
  tolva = await TestEngine.start({ isSignUpOpen: false });
  const runInviteCommand = (...words: string[]) => inviteByCommand(tolva.folder, words);
  expect(() => runInviteCommand('invite', 'ada')).toThrow('Usage: node');
  expect(runInviteCommand('uninvite', ada)).toContain('was not invited');
  expect(runInviteCommand('invite', ada)).toMatch(/TOLVA-\w{4}-\w{4}$/);
  const visitor = new Visitor();
  await visitor.prove(ada);
  expect(await visitor.isSignedIn()).toBe(true);

  runInviteCommand('uninvite', ada);
  expect(await visitor.isSignedIn()).toBe(false);
  const again = new Visitor();
  await again.prove(ada);
  expect(await again.access()).toEqual({ ...stranger, authenticated: true, inviteRevoked: true });
  expect(await again.isSignedIn()).toBe(false);
  runInviteCommand('invite', ada);
  await again.prove(ada);
  expect(await again.isSignedIn()).toBe(true);
});

test('sends the code in the language of the page that requests it', async () => {
  tolva = await TestEngine.start();
  const outbox = vi.spyOn(tolva.engine.mailer, 'send');
  const start = (path: string, language: string) =>
    tolva.call('POST', path, { email: ada }, { 'accept-language': language });
  await start('/api/auth/email/start', 'ru');
  await start('/api/auth/email/start', 'en');
  expect(outbox.mock.calls.map(([{ subject }]) => subject)).toEqual([
    expect.stringMatching(/^\d{6} — ваш код$/),
    expect.stringMatching(/^\d{6} is your code$/),
  ]);
});

test('sends codes through the mail server, and reports an error if that fails', async () => {
  const server = new TestMailServer('secret');
  await server.start();
  const address = (password: string) =>
    `smtp://tolva%40example.test:${password}@127.0.0.1:${server.ports.smtp}`;
  const mailSender = parseMailSender(address('secret')) ?? undefined;
  tolva = await TestEngine.start({ mailSender });
  const visitor = new Visitor();
  expect((await visitor.start(ada)).body).toMatchObject({ sentBy: 'mail' });
  expect((await tolva.call('GET', '/api/auth/session')).body).not.toHaveProperty('codesInLog');
  const wire = server.receivedLines.join('\n');
  expect(wire).toContain(`RCPT TO:<${ada}>`);
  expect(wire).toMatch(/Sign-in code: \d{6}/);
  server.stop();
  expect(await visitor.start(ada)).toMatchObject({ status: 502, body: { code: 'mail_failed' } });
});
