/*
 * Runs the free messages through the HTTP interface of a test engine: a control call grants an
 * allowance, the main bot is switched to the starter model, and each question then uses up one
 * message. The tests read the quota back to check the total, daily and cost limits before and
 * after the sign-in. They share one engine variable, which is renewed for each test, and a
 * question counts against the allowance only after choose() has run.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
  // The daily count restarts at midnight UTC, so a test that crossed it would find fewer messages
  // used today than it had sent.
  tolva.awayFromMidnight('UTC');
});
afterEach(() => tolva.remove());

const DAY = 24 * 3600_000;
const control = (body: object) => tolva.call('POST', '/__control', body);
const grant = (allowance: object) => control({ do: 'starter', allowance });

async function quota() {
  const { body } = await tolva.call<{ quota: object }>('GET', '/api/tolva-starter/status');
  return body.quota;
}

async function choose() {
  const { id } = await tolva.mainBot();
  const modelSelection = { instanceId: 'tolva-starter', model: 'tolva-starter' };
  const body = { modelSelection, requireAvailableModel: true };
  return tolva.call('PATCH', `/api/bots/${id}`, body);
}

async function signIn(email = 'ada@example.com') {
  const { body } = await tolva.call('POST', '/api/tolva-starter/auth/start', {
    method: 'email_otp',
    email,
  });
  // The code may travel only by mail. If the response contained it, anyone could sign in with an
  // address that is not theirs.
  expect(JSON.stringify(body)).not.toContain(tolva.readMailedCode());
  const answer = { flowId: body.flowId, code: tolva.readMailedCode() };
  return tolva.call('POST', '/api/tolva-starter/auth/complete', answer);
}

test('offers no free messages unless a test grants them', async () => {
  expect((await tolva.call('GET', '/api/tolva-starter/catalog')).body).toEqual({
    ok: false,
    refused: true,
  });
  const { body } = await tolva.call('GET', '/api/instances');
  expect(JSON.stringify(body)).not.toContain('tolva-starter');

  await grant({});
  expect((await tolva.call('GET', '/api/tolva-starter/status')).status).toBe(200);
  await tolva.stop();
  // The new engine opens the same data folder, so the stored allowance is still there, but outside
  // tests it is not read.
  const real = await TestEngine.start({ dataFolder: tolva.folder, isTest: false });
  expect((await real.call('GET', '/api/tolva-starter/status')).status).toBe(404);
  // The cleanup after the test must remove the engine that is now running.
  tolva = real;
});

test('counts answered messages, and renews the daily limit of a signed-in account', async () => {
  await grant({ limits: { anonLimit: 2, accountLimit: 4, dailyLimit: 1 } });
  await choose();
  await tolva.ask('one');
  // Messages per day are not counted before the sign-in, so dailyUsed stays 0 although one was
  // sent.
  expect(await quota()).toMatchObject({ tier: 'anon', used: 1, remaining: 1, dailyUsed: 0 });
  await tolva.ask('two');
  const refused = await tolva.ask('three');
  expect(refused).toMatchObject({ stoppedByCap: true, turnSucceeded: false });
  expect(refused.text).toMatch(/^The free messages are used up, .* Sign in for more/);
  expect(await quota()).toMatchObject({ used: 2, remaining: 0 });

  // The two anonymous messages still count: 4 - 2 leaves 2. The daily count starts again at 0, so
  // the daily limit of 1 allows one more now.
  expect((await signIn()).body.status).toMatchObject({
    quota: { tier: 'free_account', used: 2, remaining: 2, dailyRemaining: 1 },
  });
  expect((await tolva.ask('three')).turnSucceeded).not.toBe(false);
  expect((await tolva.ask('four')).text).toMatch(/^Today's free messages are used up/);
  // Three messages are used by now. The next day clears the daily count but not the total, so
  // exactly one more fits into the limit of 4.
  tolva.engine.clock.advance(DAY);
  expect((await tolva.ask('four')).turnSucceeded).not.toBe(false);
  expect(await quota()).toMatchObject({ used: 4, remaining: 0, dailyUsed: 1 });
});

test('two threads cannot both use the last free message', async () => {
  await grant({ limits: { anonLimit: 1 } });
  await choose();
  const { id, threadId } = await tolva.mainBot();
  const { body } = await tolva.call<{ task: { threadId: string } }>(
    'POST',
    `/api/bots/${id}/tasks`,
    { title: 'Second' },
  );
  const second = body.task.threadId;
  // Checking and counting happen in one transaction, so one of the two threads finds the allowance
  // already used up.
  await Promise.all([tolva.send('here'), tolva.send('there', { threadId: second })]);
  const ends = [await tolva.waitUntilIdle(threadId), await tolva.waitUntilIdle(second)].map((all) =>
    all.at(-1),
  );
  expect(ends.filter((end) => end?.stoppedByCap)).toHaveLength(1);
});

test('the cost cap of an account can end its free messages before their limit is reached', async () => {
  // One answer is assumed to cost 0.004, and reaching the cap is enough to stop. The second
  // message is therefore refused with 99 of 100 still remaining.
  await grant({ limits: { accountCostCapUsd: 0.004 } });
  await choose();
  await signIn();
  await tolva.ask('one');
  expect((await tolva.ask('two')).text).toMatch(/^The free messages are used up/);
  expect(await quota()).toMatchObject({ used: 1, remaining: 99, costCapUsd: 0.004 });
});

test('says that free messages are paused, and rejects disposable e-mail addresses', async () => {
  await grant({});
  await choose();
  const wrong = await tolva.call('POST', '/api/tolva-starter/auth/start', {
    method: 'email_otp',
    email: 'ada@Mailinator.com',
  });
  // The capital M shows that the domain is compared without regard to case.
  expect(wrong).toMatchObject({ status: 400, body: { code: 'disposable_email' } });
  await grant({ isPaused: true });
  expect((await tolva.call('GET', '/api/tolva-starter/status')).status).toBe(503);
  expect((await tolva.ask('hello')).text).toMatch(/Free messages are paused/);
});
