/*
 * Checks which security changes need a proof beyond the session, and which proof. One table sets
 * up accounts with different protection, another performs the changes, and a third holds the
 * expected answer for each pair. The later tests cover the single use of an authenticator code,
 * and registrations that were begun before the account gained its protection.
 */
import { type TOTP, URI } from 'otpauth';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { findOrCreateAccount } from './accounts';
import { hasAuthenticator } from './authenticator';
import { finishPasskeyRegistration, startPasskeyRegistration } from './passkeyChecks';
import { addPasskey, revokePasskey } from './passkeys';
import { TestAuthenticator } from './testAuthenticator';
import { createLaunchData, testBotToken } from './testTelegram';
import { TestVisitor } from './testVisitor';

const ada = 'ada@example.test';
let tolva: TestEngine;
let device: TestVisitor;
// Signing in creates Ada's account and gives `device` the session that the changes are made with.
// The bot token is needed for the Telegram change.
beforeEach(async () => {
  tolva = await TestEngine.start({ telegramBot: testBotToken });
  device = new TestVisitor(tolva);
  await device.signIn(ada);
});
afterEach(() => tolva.remove());

/**
 * Finds the account by the address that `device` signed in with, so direct calls and HTTP calls
 * act on the same one.
 */
const account = () => workspaceOf(tolva.engine, findOrCreateAccount(tolva.engine, ada));

/**
 * Stores the passkey directly, without a registration. The tests only need it to exist and never
 * sign with it.
 */
function addTestPasskey(id = 'own') {
  const facts = { label: 'Laptop', publicKey: '', counter: 0, transports: [], isBackedUp: false };
  addPasskey(account(), id, { ...facts, rpId: 'tolva.example', createdAt: 1 });
}

const setUpApp = async () =>
  URI.parse(String((await device.post('tolva-passkeys/totp/setup')).body.otpauthUri)) as TOTP;
/**
 * Uses the engine's clock, because the engine checks codes against that and not against the system
 * time.
 */
const codeOf = (app: TOTP, ms = 0) => app.generate({ timestamp: tolva.engine.clock.now() + ms });

/**
 * Connects an authenticator app. Returns its next code, because the current one was already used
 * for that.
 */
async function connectApp(): Promise<string> {
  const app = await setUpApp();
  await device.post('tolva-passkeys/totp/verify', { code: codeOf(app) });
  // Codes change every 30 seconds, so this is the code of the following period. The engine accepts
  // it without the clock being moved, which the single-use test relies on.
  return codeOf(app, 30_000);
}

/**
 * The order matters: the position of a row here is the column in `requiredProofs`. The revoked
 * passkey comes first because it must protect no more than having none.
 */
const proofs: [string, () => Promise<void>][] = [
  [
    'only a revoked passkey',
    async () => {
      addTestPasskey();
      revokePasskey(account(), 'own');
    },
  ],
  ['an authenticator app', async () => void (await connectApp())],
  ['a passkey', async () => addTestPasskey()],
  [
    'an authenticator app and a passkey',
    async () => {
      await connectApp();
      addTestPasskey();
    },
  ],
];

/**
 * All of these run one after another in the same account. The first and third only begin a setup,
 * so they do not add a proof that would change the answers to later ones.
 */
const changes: Record<string, () => Promise<{ status: number; body: Record<string, unknown> }>> = {
  'adds a passkey': () => device.post('tolva-passkeys/register/options', { label: 'Mine' }),
  'removes a passkey': () => device.post('tolva-passkeys/own/revoke'),
  'connects an authenticator': () => device.post('tolva-passkeys/totp/setup'),
  'disconnects the authenticator': () => device.post('tolva-passkeys/totp/disable'),
  'signs out everywhere': () => device.post('tolva-devices/revoke-others'),
  // These need no proof: a device that is added this way cannot change any proof either, and it
  // is removed when all devices are disconnected.
  'creates a pairing code': () => device.post('auth/pairing', { scopes: ['admin', 'client'] }),
  'confirms a device': async () => {
    // A second device pairs first, since only a device that already exists can be confirmed by its
    // id.
    const next = new TestVisitor(tolva);
    const { code } = (await device.post('auth/pairing', { scopes: ['client'] })).body;
    await next.post('auth/pair', { code });
    return device.post(`tolva-devices/${await next.id()}/confirm`, { confirmed: true });
  },
  'links a Telegram account': async () => {
    // A visitor without a session opens the mini app and receives the link code, which the
    // signed-in device then completes.
    const opened = await new TestVisitor(tolva).post('auth/telegram-miniapp', {
      initData: createLaunchData(),
    });
    const { linkCode } = opened.body;
    return device.post('auth/telegram-miniapp/link/complete', { linkCode });
  },
};

/**
 * `done` is this test's own word for status 200. The other two are error codes from the response
 * body.
 */
const [free, code, passkey] = ['done', 'app_code_needed', 'step_up_needed'];
/** The proof that each change requires besides a session, in the order of the proofs above. */
const requiredProofs: Record<keyof typeof changes, string[]> = {
  'adds a passkey': [free, code, passkey, passkey],
  'removes a passkey': [free, code, passkey, passkey],
  'connects an authenticator': [free, code, passkey, passkey],
  'disconnects the authenticator': [free, code, passkey, passkey],
  'signs out everywhere': [free, free, passkey, passkey],
  'creates a pairing code': [free, free, free, free],
  'confirms a device': [free, free, free, free],
  'links a Telegram account': [free, free, free, free],
};

test.each(proofs)(
  'security changes require the right confirmation in an account with %s',
  async (proofName, setUpProof) => {
    await setUpProof();
    // `test.each` passes no index, so the column is looked up by name, and the names in `proofs`
    // must be unique.
    const column = proofs.findIndex(([name]) => name === proofName);
    for (const [name, change] of Object.entries(changes)) {
      const { status, body } = await change();
      // With an app but no passkey, revoking `own` still expects `app_code_needed`, so the proof
      // is demanded before the passkey is looked up.
      expect(status === 200 ? free : body.code, name).toBe(requiredProofs[name]?.[column]);
    }
  },
);

test('an authenticator code confirms only one change', async () => {
  const code = await connectApp();
  const add = async (typed: string) =>
    (await device.post('tolva-passkeys/register/options', { label: 'Mine', code: typed })).body;
  // A wrong code must not use up the right one, which is accepted on the next line and refused
  // when it is repeated for another change.
  expect(await add('000000')).toMatchObject({ code: 'invalid_totp_code' });
  expect(await add(code)).toMatchObject({ ok: true });
  expect(await device.post('tolva-passkeys/totp/disable', { code })).toMatchObject({ status: 401 });
  expect(hasAuthenticator(tolva.engine, account().accountId)).toBe(true);
});

/** Begins to register a passkey. Returns a function that finishes it. */
async function beginPasskey() {
  const page = new TestAuthenticator(`http://localhost:${tolva.port}`);
  const place = { rpId: 'localhost', origins: [page.origin] };
  // The challenge is issued here, under the protection that the account has now. Finishing is left
  // to the caller, so a test can add a proof in between.
  const { challengeId, options } = await startPasskeyRegistration(account(), place);
  const response = page.register({ ...options, rp: { id: place.rpId } });
  return () =>
    finishPasskeyRegistration(account(), place, { label: 'Laptop', challengeId, response });
}

test.each([
  ['an authenticator app', connectApp],
  ['another passkey', async () => (await beginPasskey())()],
])('rejects a passkey that was begun before the owner added %s', async (_, protect) => {
  // Has to come before `protect()`. The challenge and the response stay valid, so the added proof
  // is the only reason for the refusal.
  const finish = await beginPasskey();
  await protect();
  await expect(finish()).rejects.toMatchObject({ code: 'passkey_refused' });
});

test('rejects an authenticator setup that was started before the first passkey was added', async () => {
  const app = await setUpApp();
  // The app is not connected until a code is verified, so this passkey can still be registered
  // without a proof.
  const finish = await beginPasskey();
  await finish();
  // The code itself is correct, but the passkey has been added since the setup began. The answer
  // is the same as for a wrong code.
  const late = await device.post('tolva-passkeys/totp/verify', { code: codeOf(app) });
  expect(late).toMatchObject({ status: 400, body: { code: 'invalid_totp_code' } });
});
