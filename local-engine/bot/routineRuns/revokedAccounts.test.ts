/*
 * Tests what comes to a stop when the owner revokes the invitation of an account, and what goes on
 * after a new invitation. It covers routines, running turns with queued messages, app triggers and
 * a bot lent to someone else. Routines and triggers are checked by direct calls, so those steps
 * need no waiting for a timer, while the stopping of turns is polled.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { invite, revokeInvitation } from '../../people/accountInvites';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { Guest } from '../../sharing/testSharing';
import { TestEngine } from '../../testEngine';
import { requireTrigger } from '../../workspaces/routines/appTriggers';
import { listRuns } from '../../workspaces/routines/routines';
import { createRoutineCheck } from './routineScheduler';
import { pollTriggers } from './watchApps';

const HOUR = 3600_000;
const email = 'ada@example.test';

let tolva: TestEngine;
let ada: Guest;
beforeEach(async () => {
  tolva = await TestEngine.start();
  tolva.awayFromMidnight('UTC');
  ada = new Guest(tolva, email);
});
afterEach(() => tolva.remove());

/**
 * The workspace is looked up at each call, because a test may replace the engine by a restart.
 */
const owner = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
const runs = () => listRuns(workspaceOf(tolva.engine, ada.accountId), 0);
const running = () => tolva.engine.turns.listByAccount(ada.accountId).length;
const checkRoutines = () => createRoutineCheck(tolva.engine)();

test('the routines of a revoked account pause, and skip the missed runs once it is restored', async () => {
  const { clock } = tolva.engine;
  const [bot] = await ada.bots();
  const routine = { name: 'Hourly', prompt: 'table', botId: bot?.id, enabled: true };
  // Counted from now, the routine is due after one hour, two hours and so on.
  const hourly = { type: 'interval', everyMinutes: 60, anchorAt: clock.now() };
  await ada.call('POST', '/api/routines', { ...routine, schedule: hourly });
  revokeInvitation(owner(), email);
  // Each round goes one second past a due time, so two runs fall into the time without an
  // invitation.
  for (let hour = 0; hour < 2; hour++) {
    clock.advance(HOUR + 1000);
    checkRoutines();
  }
  expect(runs()).toEqual([]);

  invite(owner(), email);
  checkRoutines();
  expect(runs()).toEqual([]);
  // The clock now stands at three hours and two seconds after the anchor. The third run is due,
  // and it is the first to take place.
  clock.advance(HOUR);
  await expect.poll(runs).toMatchObject([{ status: 'completed' }]);
});

test('the bots of a revoked account stop, and answer queued messages once it is restored', async () => {
  const [{ id, threadId } = { id: '', threadId: '' }] = await ada.bots();
  // The text also serves as the id of the message, so every text may be sent once per test.
  const send = (text: string, isFollowUp: boolean) =>
    ada.call('POST', `/api/bots/${id}/messages`, {
      ...{ text, threadId, sendId: text },
      ...(isFollowUp && { followUp: 'queue' }),
    });
  // This answer must still be running when the next message arrives, as otherwise that one would
  // not be queued.
  await send('slow', false);
  expect((await send('table', true)).body).toMatchObject({ queued: true });
  revokeInvitation(owner(), email);
  await expect.poll(running).toBe(0);
  // Even a direct request to resume must not start the queued message while the account is
  // revoked.
  tolva.engine.turns.resumeQueued(workspaceOf(tolva.engine, ada.accountId));
  expect(running()).toBe(0);

  tolva = await tolva.restart();
  expect(running()).toBe(0);
  invite(owner(), email);
  // The one running turn is the answer to the queued message, which has survived both the
  // revocation and the restart.
  await expect.poll(running).toBe(1);
});

test('the apps of a revoked account are not polled, and events from that time are dropped', async () => {
  const w = workspaceOf(tolva.engine, ada.accountId);
  const [bot] = await ada.bots();
  // The row is written directly with a known state and no problem, so both fields show whether a
  // poll has touched them.
  tolva.engine.db.run(
    `INSERT INTO appTriggers (id, accountId, botId, isEnabled, record, known)
      VALUES ('watch', ?, ?, 1, '{"app":"email","event":"new_email","problem":""}', '{"old":1}')`,
    w.accountId,
    bot?.id ?? '',
  );
  const readKnownState = () => tolva.engine.db.first('SELECT known FROM appTriggers');
  revokeInvitation(owner(), email);
  await pollTriggers(tolva.engine);
  expect(requireTrigger(w, 'watch').problem).toBe('');
  // The known state is cleared, so after the restoration there is nothing old to compare with, and
  // what happened in between is not reported as new.
  expect(readKnownState()).toEqual({ known: null });
  invite(owner(), email);
  await pollTriggers(tolva.engine);
  // A problem is recorded now, which shows that the trigger is polled again.
  expect(requireTrigger(w, 'watch').problem).not.toBe('');
});

test('a bot lent by a revoked account is paused until the account is restored', async () => {
  const [bot] = await ada.bots();
  const lent = await ada.call('POST', '/api/bot-invites', {
    sponsor_bot_id: bot?.id,
    trust_tier: 'client_scoped',
    sponsor_instance_id: 'practice',
    allowed_model_id: 'practice-1',
    cap_amount: 1_000_000,
  });
  const bob = new Guest(tolva, 'bob@example.test');
  const redeeming = { code: lent.body.code, claim_id: 'clm_bob' };
  await bob.call('POST', '/api/bot-invites/redeem', redeeming);
  // Bob has a bot of his own as well, and the shared mark tells the lent one apart.
  const lentBot = (await bob.bots()).find(({ shared }) => shared);
  const ask = (text: string) => {
    const sending = { text, threadId: lentBot?.threadId, sendId: text };
    return bob.call('POST', `/api/bots/${lentBot?.id}/messages`, sending);
  };
  expect((await ask('slow')).status).toBeLessThan(300);
  revokeInvitation(owner(), email);
  const { turns } = tolva.engine;
  // The turn belongs to Bob's account, which was not revoked. It must stop because the bot comes
  // from Ada.
  await expect.poll(() => turns.listByAccount(bob.accountId).length).toBe(0);
  expect((await ask('table')).body).toMatchObject({ code: 'ERR_GRANT_PAUSED' });
  invite(owner(), email);
  expect((await ask('code')).status).toBeLessThan(300);
});
