/*
 * Checks which sign-in codes the owner can read in order to pass them on, and when the owner's
 * screen is told to reload them. Visitors request codes through either of two sign-in routes, and
 * the tests then read the list with different sessions. Each test starts its own engine, because
 * one of them needs closed sign-up; the shared hook only removes it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { invite, revokeInvitation } from './accountInvites';
import { findOrCreateAccount } from './accounts';
import { LOOPBACK_ACCOUNT, openSession } from './sessions';
import { TestVisitor } from './testVisitor';

let tolva: TestEngine;
afterEach(async () => {
  vi.useRealTimers();
  await tolva.remove();
});

const [ada, bea] = ['ada@example.test', 'bea@example.test'];
const owner = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);

/**
 * Without headers the call counts as the owner's own browser. With a bearer token, the rights of
 * that session decide.
 */
async function readCodes(headers?: Record<string, string>) {
  const { body } = await tolva.call<{ codes: { email: string; code: string }[] }>(
    'GET',
    '/api/auth/codes-to-pass-on',
    undefined,
    headers,
  );
  return body.codes.map(({ email, code }) => [email, code]);
}

const signIn = (accountId: string, scopes: string[], isTrusted: boolean) => {
  const wanted = { accountId, scopes, isTrusted, agent: '' };
  return { authorization: `Bearer ${openSession(tolva.engine, wanted).token}` };
};

/**
 * Each entry requests a code and returns a function that redeems it. The public page also has to
 * send back the challenge id, so the returned function keeps it.
 */
const codeRequests = {
  'the sign-in page': async (visitor: TestVisitor, email: string) => {
    await visitor.post('auth/email/start', { email });
    return (code: string) => visitor.post('auth/email/verify', { email, code });
  },
  'the public page': async (visitor: TestVisitor, email: string) => {
    const { challengeId } = (await visitor.post('cloud-auth/email/start', { email })).body;
    return (code: string) => visitor.post('cloud-auth/email/verify', { challengeId, email, code });
  },
};

test.each(Object.entries(codeRequests))(
  'shows the owner a code requested on %s until it is used',
  async (_, requestCode) => {
    tolva = await TestEngine.start();
    const stream = await tolva.stream();
    const waitForChange = () => stream.next(({ kind }) => kind === 'codesToPassOn');
    const visitor = new TestVisitor(tolva);
    await requestCode(visitor, bea);
    await waitForChange();
    // A second request replaces the first code, so the list below holds one entry for the address
    // instead of two.
    const verify = await requestCode(visitor, bea);
    const frame = await waitForChange();
    const code = tolva.readMailedCode();
    // The event only says that something changed; the code itself must be fetched with a request
    // that checks the rights.
    expect(JSON.stringify(frame)).not.toContain(code);
    expect(await readCodes()).toEqual([[bea, code]]);

    const admin = ['admin', 'client'];
    expect(await readCodes(signIn(LOOPBACK_ACCOUNT, admin, true))).toEqual([[bea, code]]);
    // Each of the next three sessions lacks one condition: being trusted, the admin scope, or the
    // owner's account.
    expect(await readCodes(signIn(LOOPBACK_ACCOUNT, admin, false))).toEqual([]);
    expect(await readCodes(signIn(LOOPBACK_ACCOUNT, ['client'], true))).toEqual([]);
    const guest = findOrCreateAccount(tolva.engine, ada);
    expect(await readCodes(signIn(guest, admin, true))).toEqual([]);

    expect((await verify(code)).status).toBe(200);
    await waitForChange();
    expect(await readCodes()).toEqual([]);
  },
);

test('does not show the owner codes that are expired, blocked or revoked', async () => {
  tolva = await TestEngine.start({ isSignUpOpen: false });
  const start = codeRequests['the public page'];
  const visitor = new TestVisitor(tolva);
  expect((await visitor.post('cloud-auth/email/start', { email: ada })).status).toBe(403);
  expect(await readCodes()).toEqual([]);

  invite(owner(), ada);
  const verify = await start(visitor, ada);
  expect(await readCodes()).toHaveLength(1);
  // Five wrong guesses use up the code, so it leaves the list although it has not expired.
  for (let guess = 0; guess < 5; guess += 1) expect((await verify('none')).status).toBe(401);
  expect(await readCodes()).toEqual([]);

  await start(visitor, ada);
  expect(await readCodes()).toHaveLength(1);
  tolva.engine.clock.advance(11 * 60_000);
  expect(await readCodes()).toEqual([]);

  // Signing in first creates an account, so that the revocation blocks an existing account and not
  // just an unused invitation.
  await visitor.signIn(ada);
  revokeInvitation(owner(), ada);
  await start(new TestVisitor(tolva), ada);
  expect(await readCodes()).toEqual([]);
});

test('does not show the owner codes that were sent by e-mail', async () => {
  tolva = await TestEngine.start();
  vi.spyOn(tolva.engine.mailer, 'sendsMail', 'get').mockReturnValue(true);
  await new TestVisitor(tolva).post('auth/email/start', { email: bea });
  expect(await readCodes()).toEqual([]);
});

test('notifies the owner when a code expires', async () => {
  tolva = await TestEngine.start();
  const publish = vi.spyOn(tolva.engine.events, 'publish');
  // Only `setTimeout` is faked, and before the request, so that the timer set for the new code can
  // be moved forward by hand.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await codeRequests['the sign-in page'](new TestVisitor(tolva), bea);
  // The request itself already published this event. Clearing the calls makes the expectation
  // below depend on the expiry alone.
  publish.mockClear();
  vi.advanceTimersByTime(10 * 60_000 + 1000);
  expect(publish).toHaveBeenCalledWith(LOOPBACK_ACCOUNT, { kind: 'codesToPassOn' });
});
