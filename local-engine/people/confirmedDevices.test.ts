import { type TOTP, URI } from 'otpauth';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Database } from '../base/database/database';
import { migrate } from '../base/database/migrate';
import { migrations } from '../base/database/migrations';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { findOrCreateAccount } from './accounts';
import { inviteByCommand } from './inviteByCommand';
import { addPasskey, validPasskeys } from './passkeys';
import { createLaunchData, testBotToken } from './testTelegram';
import { TestVisitor } from './testVisitor';

const ada = 'ada@example.test';
let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start({ telegramBot: testBotToken });
});
afterEach(() => tolva.remove());

const signedIn = async (visitor = new TestVisitor(tolva)) => {
  await visitor.signIn(ada);
  return visitor;
};
const removeDevice = async (by: TestVisitor, other: TestVisitor) =>
  (await by.post(`tolva-devices/${await other.id()}/revoke`)).status;

const codeFrom = async (device: TestVisitor, scopes = ['admin', 'client']) =>
  (await device.post('auth/pairing', { scopes, label: 'From the card' })).body.code;
const pairedBy = async (device: TestVisitor, scopes?: string[]) => {
  const visitor = new TestVisitor(tolva);
  await visitor.post('auth/pair', { code: await codeFrom(device, scopes), attemptId: 'mine' });
  return visitor;
};

/**
 * Connects an authenticator app. Returns its next code, because the current one was already used
 * for that.
 */
async function connectApp(device: TestVisitor): Promise<string> {
  const setup = await device.post('tolva-passkeys/totp/setup');
  const app = URI.parse(String(setup.body.otpauthUri)) as TOTP;
  const codeIn = (ms: number) => app.generate({ timestamp: tolva.engine.clock.now() + ms });
  await device.post('tolva-passkeys/totp/verify', { code: codeIn(0) });
  return codeIn(30_000);
}

// Each case starts with a confirmed device of the account and returns another one.
test.each<[string, boolean, (first: TestVisitor) => Promise<TestVisitor>]>([
  ['by e-mail', false, () => signedIn()],
  ['with a pairing code', false, (first) => pairedBy(first)],
  [
    'by e-mail when no confirmed device is left',
    false,
    async (first) => {
      const next = await signedIn();
      await removeDevice(next, first);
      return signedIn();
    },
  ],
  [
    'and the owner confirms it',
    true,
    async (first) => {
      const next = await signedIn();
      await first.post(`tolva-devices/${await next.id()}/confirm`, { confirmed: true });
      return next;
    },
  ],
  [
    'with an authenticator code',
    true,
    async (first) => {
      const code = await connectApp(first);
      const next = new TestVisitor(tolva);
      const { challengeId } = (await next.signIn(ada)).body;
      await next.post('auth/second-factor', { challengeId, code });
      return next;
    },
  ],
  [
    'again in the same browser',
    true,
    async (first) => {
      await first.post('auth/logout');
      return signedIn(first);
    },
  ],
  [
    'in a browser whose session is older than device confirmation',
    true,
    async (first) => {
      first.forget('tolva_browser');
      await first.session();
      await first.post('auth/logout');
      return signedIn(first);
    },
  ],
  [
    'in the same browser after it was removed',
    false,
    async (first) => {
      await removeDevice(await signedIn(), first);
      return signedIn(first);
    },
  ],
])(
  'determines whether a further device is confirmed when it signs in %s',
  async (_, isConfirmed, signInDevice) => {
    const first = await signedIn();
    expect(await first.isConfirmed()).toBe(true);
    const next = await signInDevice(first);
    expect([await next.isSignedIn(), await next.isConfirmed()]).toEqual([true, isConfirmed]);
  },
);

test('an unconfirmed device cannot add sign-in methods until it enters an authenticator code', async () => {
  const lostDevice = await signedIn();
  const code = await connectApp(lostDevice);
  const newDevice = await pairedBy(lostDevice);
  const { linkCode } = (
    await newDevice.post('auth/telegram-miniapp', { initData: createLaunchData() })
  ).body;
  const protectedRequests: [string, object?][] = [
    ['auth/telegram-miniapp/link/preview', { linkCode }],
    ['auth/telegram-miniapp/link/complete', { linkCode }],
    ['tolva-passkeys/register/options', { label: 'Mine' }],
    ['tolva-passkeys/totp/setup'],
    ['tolva-passkeys/totp/disable'],
  ];
  for (const [path, body] of protectedRequests) {
    const refused = { status: 403, body: { code: 'device_not_confirmed' } };
    expect(await newDevice.post(path, body), path).toMatchObject(refused);
  }
  expect(await removeDevice(newDevice, lostDevice)).toBe(200);
  const { challengeId } = (await newDevice.signIn(ada)).body;
  await newDevice.post('auth/second-factor', { challengeId, code });
  const answers = await Promise.all(
    protectedRequests.map(([path, body]) => newDevice.post(path, body)),
  );
  const needsCode = 'app_code_needed';
  expect(answers.map(({ body }) => body.code)).toEqual([
    undefined,
    undefined,
    ...Array(3).fill(needsCode),
  ]);
});

test('a removed device cannot return with its old codes, and devices that it paired stay', async () => {
  const first = await signedIn();
  const offer = await codeFrom(first);
  const phone = new TestVisitor(tolva);
  await phone.post('auth/pair', { code: offer, attemptId: 'mine' });
  await first.post(`tolva-devices/${await phone.id()}/confirm`, { confirmed: true });

  const tablet = await pairedBy(phone);
  const unused = await codeFrom(phone);
  const approveComputer = async () => {
    const computer = new TestVisitor(tolva);
    const { id, token } = (await computer.post('cloud-auth/qr/start')).body;
    await phone.post('cloud-auth/qr/approve', { token });
    return { computer, collect: () => computer.call('GET', `cloud-auth/qr/status?id=${id}`) };
  };
  const [waiting, arrived] = [await approveComputer(), await approveComputer()];
  await arrived.collect();

  await removeDevice(first, phone);
  await removeDevice(first, arrived.computer);
  const stranger = new TestVisitor(tolva);
  expect((await stranger.post('auth/pair', { code: offer, attemptId: 'mine' })).status).toBe(401);
  expect((await stranger.post('auth/pair', { code: unused })).status).toBe(401);
  expect([(await waiting.collect()).status, (await arrived.collect()).status]).toEqual([410, 410]);
  expect([await phone.isSignedIn(), await tablet.isSignedIn()]).toEqual([false, true]);
});

// Each device has let in the next one. The last column lists which are still signed in after the
// second one was removed.
test.each<[string, number[], boolean[]]>([
  ['no device is confirmed', [], [true, false, false, false]],
  ['the removed device is confirmed', [1], [true, false, true, true]],
  ['the next device is confirmed', [2], [true, false, true, true]],
  ['only the last device is confirmed', [3], [true, false, false, true]],
])(
  'removing a device also removes the devices it paired, unless they are confirmed: %s',
  async (...given) => {
    const [, confirmed, expected] = given;
    const devices = [await signedIn()];
    for (const by of [0, 1, 2]) devices.push(await pairedBy(devices[by] as TestVisitor));
    const [first, second] = devices as [TestVisitor, TestVisitor];
    for (const index of confirmed) {
      const id = await devices[index]?.id();
      await first.post(`tolva-devices/${id}/confirm`, { confirmed: true });
    }
    expect(await removeDevice(first, second)).toBe(200);
    expect(await Promise.all(devices.map((device) => device.isSignedIn()))).toEqual(expected);
  },
);

test('a device that pairs itself again is still removed, together with the devices it let in', async () => {
  const first = await signedIn();
  const second = await signedIn();
  const third = await pairedBy(second);
  for (const device of [second, third]) {
    await device.post('auth/pair', { code: await codeFrom(device) });
  }
  expect(await removeDevice(first, second)).toBe(200);
  expect([await second.isSignedIn(), await third.isSignedIn()]).toEqual([false, false]);
});

test('an authenticator code can confirm the removal of a passkey', async () => {
  const first = await signedIn();
  const code = await connectApp(first);
  const w = workspaceOf(tolva.engine, findOrCreateAccount(tolva.engine, ada));
  const facts = { label: 'Lost', publicKey: '', counter: 0, transports: [], isBackedUp: false };
  addPasskey(w, 'lost', { ...facts, rpId: 'tolva.example', createdAt: 1 });
  const revoke = async (body?: object) =>
    (await first.post('tolva-passkeys/lost/revoke', body)).body.code;
  expect([await revoke(), await revoke({ code: '000' })]).toEqual([
    'step_up_needed',
    'invalid_totp_code',
  ]);
  expect(await revoke({ code })).toBeUndefined();
  expect(validPasskeys(w)).toEqual([]);
});

test('wrong guesses by a stranger do not lock out a browser that the account has used before', async () => {
  const own = await signedIn();
  await own.post('auth/logout');
  await own.post('auth/email/start', { email: ada });
  const code = tolva.readMailedCode();
  for (let guess = 0; guess < 11; guess += 1) {
    const stranger = new TestVisitor(tolva, `198.51.100.${guess}`);
    if (guess % 5 === 0) await stranger.post('auth/email/start', { email: ada });
    const guessed = await stranger.post('auth/email/verify', { email: ada, code: 'wrong' });
    expect(guessed.status).not.toBe(200);
  }
  const elsewhere = new TestVisitor(tolva, '192.0.2.99');
  const refused = { status: 429, body: { code: 'too_many_this_hour' } };
  expect(await elsewhere.signIn(ada)).toMatchObject(refused);
  expect((await own.post('auth/email/verify', { email: ada, code })).status).toBe(200);
  expect(await own.isConfirmed()).toBe(true);
});

test('accepts the right pairing code after many wrong ones from the same address', async () => {
  const code = await codeFrom(await signedIn());
  const stranger = new TestVisitor(tolva);
  const pairWith = async (typed: unknown) =>
    (await stranger.post('auth/pair', { code: typed })).status;
  for (let guess = 0; guess < 20; guess += 1) await pairWith('AAAA');
  expect([await pairWith('AAAA'), await pairWith(code)]).toEqual([429, 200]);
});

test('a paired device keeps its own label, or gets the label of the pairing code', async () => {
  const first = await signedIn();
  const pairWithLabel = async (label?: string) => {
    const code = await codeFrom(first);
    return (await new TestVisitor(tolva).post('auth/pair', { code, label })).body.session;
  };
  expect(await pairWithLabel('Tolva · Safari · Mac')).toMatchObject({
    label: 'Tolva · Safari · Mac',
  });
  expect(await pairWithLabel()).toMatchObject({ label: 'From the card' });
});

test('reinviting a removed person resets their authenticator, a repeated invitation does not', async () => {
  const runInviteCommand = (word: string) => inviteByCommand(tolva.folder, [word, ada]);
  vi.spyOn(console, 'log').mockReturnValue();
  // Ada has an account without an invitation, like people who came through a link to a bot or a
  // room.
  const first = await signedIn();
  await connectApp(first);
  const needsApp = async () => 'challengeId' in (await new TestVisitor(tolva).signIn(ada)).body;
  runInviteCommand('invite');
  expect([await needsApp(), await first.isSignedIn()]).toEqual([true, true]);

  expect(runInviteCommand('uninvite')).toContain('can no longer');
  expect(await first.isSignedIn()).toBe(false);
  expect((await first.post('auth/email/start', { email: ada })).status).toBe(403);
  runInviteCommand('invite');
  const next = await signedIn();
  expect([await next.isConfirmed(), await needsApp()]).toEqual([true, false]);
});

test('migration confirms only accounts with a trusted admin device whose session is valid', () => {
  const db = new Database(':memory:');
  const step = migrations.findIndex((sql) => sql.includes('CREATE TABLE knownBrowsers'));
  migrate(db, { steps: migrations.slice(0, step) });
  const nextHour = Date.now() + 3600_000;
  db.exec(`
    INSERT INTO accounts (id, createdAt) VALUES ('known', 1), ('gone', 1), ('chats', 1);
    INSERT INTO sessions (id, accountId, tokenHash, label, scopes, agent, createdAt, lastSeenAt,
      expiresAt, trustedAt) VALUES
      ('1', 'known', '1', '', '["admin","client"]', '', 1, 1, ${nextHour}, 5),
      ('2', 'gone', '2', '', '["admin","client"]', '', 1, 1, 9, 5),
      ('3', 'chats', '3', '', '["client"]', '', 1, 1, ${nextHour}, 5);
  `);
  migrate(db);
  const confirmedAccounts = 'SELECT id FROM accounts WHERE confirmedAt IS NOT NULL';
  expect(db.all(confirmedAccounts)).toEqual([{ id: 'known' }]);
  db.close();
});
