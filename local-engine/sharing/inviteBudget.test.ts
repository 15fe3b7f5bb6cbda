/*
 * Checks how the limits on a lent bot hold while answers are running: its budget in tokens or
 * dollars, pauses and endings, the owner's own quota and the shared pool. Each test gets a fresh
 * `lending` with an owner (`tolva`), a guest and a scripted model. Most tests lend with certain
 * terms, set the model's replies, send as the guest, and then compare error codes, messages or the
 * number of requests that reached the model. Replies have to be set before the message that uses
 * them, and replies held open let a test act in the middle of an answer.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Reply } from '../integrations/models/testModel';
import { Lending } from './testSharing';

let lending: Lending;
beforeEach(async () => {
  lending = await Lending.start();
  // Budget periods start at midnight in the owner's time zone, so usage from before midnight would
  // drop out of a daily sum if a test ran across it.
  lending.tolva.awayFromMidnight();
});
afterEach(() => lending.remove());

const DAY = 24 * 3600_000;
/**
 * Every reply calls a tool instead of finishing, so the same answer goes back to the model again
 * and again until the replies or the budget run out.
 */
const searches = (count: number): Reply[] =>
  Array.from({ length: count }, (_, index) => ({
    calls: [{ name: 'session_search', arguments: `{"words":"${index}"}` }],
  }));
const changeInvite = (path: string, body = {}) =>
  lending.tolva.call('POST', `/api/bot-invites/${path}`, body);

/** The model answers only after the test calls `open`. */
function createGate() {
  let open = () => {};
  // The executor runs at once, so `open` is already the resolver when the function returns. One
  // call releases all replies that wait for `after`.
  const after = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { letGo: () => open(), after };
}

/**
 * Starts one conversation per message, because the turns are looked up by thread. The threads are
 * created one after another, and only the messages go out together.
 */
async function sendInParallel(count: number) {
  const { guest, tolva } = lending;
  const bot = (await guest.bots()).find(({ shared }) => shared);
  const path = `/api/bots/${bot?.id}`;
  const threads: string[] = [];
  for (let index = 0; index < count; index++) {
    const { body } = await guest.call<{ task: { threadId: string } }>('POST', `${path}/tasks`, {
      title: `Number ${index}`,
    });
    threads.push(body.task.threadId);
  }
  const answers = await Promise.all(
    threads.map((threadId) =>
      guest.call('POST', `${path}/messages`, { text: 'Hello', threadId, sendId: threadId }),
    ),
  );
  // A thread without a turn, such as one whose message was refused, gives undefined here and does
  // not hold up the others.
  await Promise.all(threads.map((threadId) => tolva.engine.turns.get(threadId)?.done));
  return answers.map(({ status }) => status);
}

test.each([
  // One answer uses 120 tokens and costs 0.3 dollars, so the third answer uses up either budget.
  ['tokens', { cap_amount: 300 }, 3],
  ['dollars', { cap_unit: 'usd', cap_amount: 0.8 }, 3],
])('a budget in %s is exceeded by at most one request', async (_, cap, count) => {
  await lending.lend(cap);
  // Far more replies than the budget allows, so it is the budget that ends the answer and not a
  // lack of replies.
  lending.model.replies = searches(20);
  await lending.send('Search');
  expect((await lending.readMessages()).at(-1)).toMatchObject({
    stoppedByCap: true,
    text: 'The budget that came with this bot is used up.',
  });
  expect(lending.model.requests).toHaveLength(count);
  expect((await lending.send('More')).body).toMatchObject({
    code: 'ERR_CAP_EXCEEDED',
    error: expect.stringContaining('ERR_CAP_EXCEEDED'),
  });
});

test('ten parallel conversations exceed a budget by at most one request', async () => {
  await lending.lend({ cap_amount: 300 });
  lending.model.createReply = () => ({ text: 'Hello!' });
  // Messages beyond the budget are refused with status 409. No other error may occur.
  const statuses = new Set(await sendInParallel(10));
  // The check is reversed on purpose: the statuses must be a subset of these two, so either may be
  // absent but a third one fails.
  expect([200, 409]).toEqual(expect.arrayContaining([...statuses]));
  // Two answers use 240 of 300 tokens, and the third brings the sum to 360. If all ten had been
  // let through at once, they would have used 1200.
  expect(lending.model.requests).toHaveLength(3);
});

test('requests run in parallel while most of the budget is left', async () => {
  await lending.lend();
  const { letGo, after } = createGate();
  lending.model.createReply = () => ({ text: 'Hello!', after });
  // Not awaited yet, since it ends only after the gate opens. If requests waited for each other,
  // the second would never arrive and the next line would fail.
  const all = sendInParallel(5);
  await lending.waitForRequests(5);
  letGo();
  await all;
});

test('charges a request that was interrupted by an engine restart', async () => {
  await lending.lend({ cap_amount: 300 });
  lending.model.replies = [{ text: 'Hello', isSilent: true }];
  await lending.send('Hello');
  await lending.waitForRequests(1);
  await lending.restart();
  // A finished answer of 120 tokens would leave 180 of the 300. The refusal shows that a request
  // without a result is charged for more than that.
  expect((await lending.send('Again')).body.code).toBe('ERR_CAP_EXCEEDED');
});

// The first request costs 0.3 dollars and so exceeds the cap of 0.2. The answer can go on to its
// second request only if the raised cap is read again while it runs.
test('a budget increase applies to the running answer, and only once per idempotency key', async () => {
  const { invite } = await lending.lend({ cap_unit: 'usd', cap_amount: 0.2 });
  const { letGo, after } = createGate();
  lending.model.replies = [{ ...searches(1)[0], after }, { text: 'Found.' }];
  await lending.send('Search');
  await lending.waitForRequests(1);
  const more = { delta_cap_amount: 5, idempotency_key: 'one' };
  await changeInvite(`${invite.invite_id}/top-up`, more);
  await changeInvite(`${invite.invite_id}/top-up`, more);
  letGo();
  expect((await lending.readMessages()).at(-1)?.text).toBe('Found.');
  // 0.2 + 5 = 5.2. Counting the repeated top-up as well would give 10.2.
  expect(await lending.guest.lease()).toMatchObject({ budget_cap_usd: 5.2, cap_amount: 5.2 });
});

// Each row holds the status of the lease, the error code, the beginning of the text that the guest
// reads, and the action that ends the access. The last row moves the clock 8 days ahead, past the
// 7 days that were lent.
test.each([
  [
    'paused',
    'ERR_GRANT_PAUSED',
    /^The owner has paused/,
    (id: string) => changeInvite(`${id}/pause`),
  ],
  [
    'expired_readonly',
    'ERR_LEASE_EXPIRED_READONLY',
    /^The owner has ended/,
    (id: string) => changeInvite(`${id}/revoke`),
  ],
  [
    'expired_readonly',
    'ERR_LEASE_EXPIRED_READONLY',
    /^Your time .* is over/,
    async () => lending.tolva.engine.clock.advance(8 * DAY),
  ],
])(
  'a running answer stops when the access is paused or ends (%s, %s)',
  async (status, code, who, end) => {
    const { invite } = await lending.lend({ duration_days: 7 });
    // The silent reply keeps the turn open, so the access ends in the middle of a request and not
    // between two.
    lending.model.replies = [{ text: 'It was a dark and stormy night', isSilent: true }];
    await lending.send('Tell me a story');
    await lending.waitForRequests(1);
    await end(String(invite.invite_id));
    const messages = await lending.readMessages();
    expect(messages.at(-1)).toMatchObject({
      stoppedByCap: true,
      turnSucceeded: false,
      loanCode: code,
    });
    expect(messages.at(-1)?.text).toMatch(who);
    expect(await lending.guest.lease()).toMatchObject({ status });
    // A new message is refused with the same code that the stopped answer carries.
    expect((await lending.send('Go on')).body).toMatchObject({ code });
    const bot = (await lending.guest.bots()).find(({ shared }) => shared !== undefined);
    expect(bot?.shared).toMatchObject({ status });
  },
);

test('a guest can end their own pause, but not a pause set by the owner', async () => {
  const { taken } = await lending.lend();
  // Owner and guest use the same path, so the result depends on who calls it and who has set the
  // pause.
  const path = `/api/bot-invites/grants/${taken.grant_id}`;
  const [owner, guest] = [lending.tolva, lending.guest];
  await guest.call('POST', `${path}/pause`, {});
  expect((await guest.call('POST', `${path}/resume`, {})).status).toBe(200);
  await owner.call('POST', `${path}/pause`, {});
  expect((await guest.call('POST', `${path}/resume`, {})).body.code).toBe('ERR_GRANT_PAUSED');
  await owner.call('POST', `${path}/resume`, {});
  expect((await lending.send('Hello')).status).toBe(200);
});

test('pauses guests when the owner has used the set percentage of their own quota', async () => {
  await lending.lend({ sponsor_quota_stop_pct: 50 });
  // Without a spending cap the owner's quota is unknown, so no protection is shown.
  const readQuotaStops = async () => {
    const rows = (await lending.tolva.call('GET', '/api/bot-invites/sponsor/dashboard')).body.rows;
    return [
      (await lending.guest.lease()).sponsor_quota_stop_pct,
      (rows as Record<string, unknown>[])[0]?.quota_known,
    ];
  };
  expect(await readQuotaStops()).toEqual([null, false]);
  const caps = { stops: 'unattended', server: { dailyTokens: 200 }, bots: {} };
  await lending.tolva.call('PUT', '/api/usage/caps', caps);
  expect(await readQuotaStops()).toEqual([50, true]);
  // This answer uses 120 of the owner's 200 daily tokens, which is 60 percent. That is above the
  // stop at 50 and leaves the 40 percent expected below.
  lending.model.replies = [{ text: 'For the owner.' }];
  await lending.tolva.ask('Hello');
  const { body } = await lending.send('Hello');
  expect(body).toMatchObject({
    code: 'ERR_SPONSOR_QUOTA_PROTECTED',
    sponsor_quota_stop_pct: 50,
    current_quota_pct: 60,
  });
  expect(body.retry_after_sec).toBeGreaterThan(0);
  const path = '/api/bot-invites/sponsor/subscriptions';
  const { items } = (await lending.tolva.call<{ items: object[] }>('GET', path)).body;
  expect(items).toContainEqual(expect.objectContaining({ remaining_pct: 40 }));
});

test('the shared pool charges per message, and returns an error when it is used up', async () => {
  const control = (allowance: object) =>
    lending.tolva.call('POST', '/__control', { do: 'starter', allowance });
  // Has to come before the lending, because an invite without a lent model is refused while there
  // is no allowance.
  await control({});
  const usd = { routing_mode: 'managed_pool', cap_unit: 'usd', cap_amount: 0.008 };
  const { invite } = await lending.lend(usd);
  for (const text of ['hello', 'thanks']) {
    await lending.send(text);
    expect((await lending.readMessages()).at(-1)).toMatchObject({ isPractice: true });
  }
  // One message leaves some of the 0.008 dollars and two use them up, so a message costs at least
  // 0.004 but less than 0.008.
  expect((await lending.send('hello')).body.code).toBe('ERR_CAP_EXCEEDED');
  await changeInvite(`${invite.invite_id}/top-up`, { delta_cap_amount: 5 });
  expect((await lending.send('hello')).status).toBe(200);
  await lending.readMessages();
  // Three messages have been answered by now, so a limit of 3 refuses the next one. The code
  // differs because the invite's own budget still has money left.
  await control({ limits: { anonLimit: 3 } });
  expect((await lending.send('hello')).body.code).toBe('ERR_SPONSOR_QUOTA_EXCEEDED');
});
