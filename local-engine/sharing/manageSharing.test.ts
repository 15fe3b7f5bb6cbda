/*
 * Checks how the owner of a lent bot and its guests can change, end, extend and renew shared
 * access, mostly by calling the engine's HTTP routes as one side or the other. Two tables call the
 * decision functions directly. The remaining tests work on the shared `lending`: they lend a bot,
 * act as the owner through `lending.tolva` or as the guest through `lending.guest`, and then read
 * what the other side sees or whether the bot still answers. Access runs out by advancing the
 * engine's clock, so the order of clock steps, redemptions and requests decides which rule a test
 * reaches.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Database } from '../base/database/database';
import { workspaceOf } from '../context';
import { databasePathIn, restoreSnapshot, takeSnapshot } from '../workspaces/backup/snapshot';
import { SEEN_TIMEOUT } from '../workspaces/threads/inboxRows';
import { getEndReason } from './grants';
import { canChangeGrant } from './manageSharing';
import { Guest, Lending } from './testSharing';

/**
 * Replaced before each test. The helpers below read it when they are called, so they work only
 * inside a running test and act on that test's engine.
 */
let lending: Lending;
beforeEach(async () => {
  lending = await Lending.start();
});
afterEach(() => lending.remove());

type Json = Record<string, unknown>;
/**
 * In milliseconds, the unit of the engine's clock and of `expires_at`.
 */
const DAY = 24 * 3600_000;

// The first two rows differ only in `setBy`: a guest may lift a pause of their own, but not one
// set by the owner. The owner may lift either, yet not even the owner can resume revoked access.
// Revoking is open to a guest even while the owner's pause stands.
test.each([
  ['guest', 'resume', { status: 'paused', setBy: 'owner' }, false],
  ['guest', 'resume', { status: 'paused', setBy: 'guest' }, true],
  ['owner', 'resume', { status: 'paused', setBy: 'guest' }, true],
  ['guest', 'resume', { status: 'pending_confirm', setBy: 'owner' }, false],
  ['owner', 'resume', { status: 'revoked', setBy: 'owner' }, false],
  ['guest', 'revoke', { status: 'paused', setBy: 'owner' }, true],
] as const)(
  'decides whether the %s can %s access in the state %o',
  (side, action, grant, isAllowed) => {
    expect(canChangeGrant(grant, side, action)).toBe(isAllowed);
  },
);

// Covers cases where two causes meet. In the second row the time is over and the owner has revoked
// as well, and the owner counts as the reason. In the third the guest has only paused, but the
// invitation itself is revoked, so again it is the owner.
test.each([
  ['time', { status: 'active', setBy: 'owner', endsAt: 1 }, 'active'],
  ['owner', { status: 'revoked', setBy: 'owner', endsAt: 1 }, 'active'],
  ['owner', { status: 'paused', setBy: 'guest', endsAt: null }, 'revoked'],
  ['guest', { status: 'revoked', setBy: 'guest', endsAt: null }, 'active'],
] as const)(
  'returns "%s" as the end reason for access %o of an invitation that is %s',
  (by, grant, status) => {
    // The last argument is the current time. With `endsAt: 1` and a time of 2, the access has run
    // out; with `endsAt: null` it has no end.
    expect(getEndReason(grant, { status }, 2)).toBe(by);
  },
);

test('shows the guest that the owner has ended the access', async () => {
  const { invite } = await lending.lend();
  expect(await lending.guest.lease()).not.toHaveProperty('ended_by');
  await lending.tolva.call('POST', `/api/bot-invites/${invite.invite_id}/revoke`, {});
  expect(await lending.guest.lease()).toMatchObject({ ended_by: 'owner' });
});

// Each record is valid JSON of a wrong shape, so parsing succeeds and the trouble starts only when
// fields are read. The guest's list also holds bots that aren't lent, and a bad record of someone
// else must not take those away.
test.each([
  ['spendRules', '{"bots":null,"server":5}'],
  ['spendRules', '{"bots":{"BOT":null}}'],
  ['botInvites', 'null'],
])('a guest still sees all bots if the owner has damaged %s: %s', async (table, record) => {
  await lending.lend();
  const { guest, botId, tolva } = lending;
  const names = async () => (await guest.bots()).map(({ name }) => name);
  const before = await names();
  // An UPDATE changes only rows that exist, so limits are saved before the record is overwritten.
  await tolva.call('PUT', '/api/usage/caps', { stops: 'everything', server: {}, bots: {} });
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // BOT in the record stands for the id of the lent bot, which is known only once the test runs.
  // Without a WHERE, the statement damages all rows of the table.
  tolva.engine.db.run(`UPDATE ${table} SET record = ?`, record.replace('BOT', botId));
  expect(await names()).toEqual(before);
  log.mockRestore();
});

test('the owner can switch guests to another model or model account', async () => {
  const { invite, taken } = await lending.lend({ allowed_models: ['priced', 'other'] });
  const { guest, tolva } = lending;
  // The same field takes either a model id or the id of a whole model account. The calls below use
  // both kinds.
  const swap = (allowed_model_id: string) =>
    tolva.call('POST', `/api/bot-invites/${invite.invite_id}/swap-model`, { allowed_model_id });
  // Asks the bot as the guest and reads the model name from the last request that reached the
  // provider. This proves which model really answered, not just which one the lease names.
  const askedModel = async () => {
    await lending.ask('Hello', { text: 'Good day.' });
    return lending.model.requests.at(-1)?.model;
  };
  expect((await swap('other')).status).toBe(200);
  expect(await askedModel()).toBe('other');
  // Naming the account that is lent already keeps the current model. If it fell back to the
  // account's default, the switch to "other" would be lost.
  await swap(lending.instanceId);
  expect(await askedModel()).toBe('other');
  expect(await guest.lease()).toMatchObject({ allowed_model_id: 'other' });
  expect((await swap('nobody')).body.code).toBe('ERR_MODEL_NOT_ALLOWED');
  // This is another account, so the guests move to its default model. Its answers are marked as
  // practice, which is how the test recognises them.
  await swap('practice');
  await lending.send('hello');
  expect((await lending.readMessages()).at(-1)).toMatchObject({ isPractice: true });
  // `taken` is the reply from the time of redeeming. It shows that the guest began with "priced",
  // so the "other" seen above came from the switch.
  expect(taken.allowed_model_id).toBe('priced');
});

test('a guest can only choose one of the lent models', async () => {
  const { taken } = await lending.lend({ allowed_models: ['priced', 'other'] });
  const { guest } = lending;
  const lent = taken.sponsor_instance_id;
  // The account defaults to the lent one, so that only the last call of this test has to name a
  // foreign account.
  const choose = (allowed_model_id: string, sponsor_instance_id = lent) =>
    guest.call('POST', `/api/bot-invites/grants/${taken.grant_id}/model`, {
      allowed_model_id,
      sponsor_instance_id,
    });
  expect((await choose('other')).body).toMatchObject({
    allowed_model_id: 'other',
    sponsor_instance_id: lent,
  });
  // The second way to choose a model: the ordinary settings of the bot. It has to keep to the lent
  // models just as the route for grants does.
  const save = (model: string) =>
    guest.call('PATCH', `/api/bots/${taken.redeemer_bot_id}`, {
      modelSelection: { instanceId: lent, model },
      requireAvailableModel: true,
    });
  // The array awaits its entries in order, so the refused save comes after the accepted one. The
  // question that follows shows that the refusal left "other" in place.
  expect([(await save('other')).status, (await save('text-embed')).status]).toEqual([200, 409]);
  await lending.ask('Hello', { text: 'Good day.' });
  expect(lending.model.requests.at(-1)?.model).toBe('other');
  expect((await choose('text-embed')).body.code).toBe('ERR_MODEL_NOT_ALLOWED');
  // "other" is a lent model, so only the account can be the cause of this refusal.
  expect((await choose('other', 'practice')).body.code).toBe('ERR_PROVIDER_LOCKED');
});

// The budget protects what the owner pays for. Once the guest picks a model outside the loan, it
// no longer applies, although the bot itself is still lent.
test('a guest can continue with their own model after the budget is used up', async () => {
  const { taken } = await lending.lend({ cap_amount: 100 });
  // A single answer uses more than the 100 tokens of the budget. The limit is checked before a
  // message is accepted, so this one still gets its reply and the next is refused.
  await lending.ask('Hello', { text: 'Good day.' });
  expect((await lending.send('More')).body.code).toBe('ERR_CAP_EXCEEDED');
  const modelSelection = { instanceId: 'practice', model: 'practice-1' };
  await lending.guest.call('PATCH', `/api/bots/${taken.redeemer_bot_id}`, { modelSelection });
  expect((await lending.send('hello')).status).toBe(200);
  expect((await lending.readMessages()).at(-1)).toMatchObject({ isPractice: true });
});

test('lists the model accounts that can pay for guests, and tests them', async () => {
  const path = '/api/bot-invites/sponsor/subscriptions';
  const { instanceId, tolva, model } = lending;
  const read = async () => (await tolva.call<{ items: Json[] }>('GET', path)).body.items;
  const findSubscription = async () => (await read()).find((one) => one.instance_id === instanceId);
  expect(await findSubscription()).toMatchObject({ source: 'cloud', display_name: 'Maker' });
  const check = async () =>
    (await tolva.call('POST', `${path}/test`, { instance_id: instanceId, model_id: 'priced' }))
      .body;
  expect(await check()).toMatchObject({ works: true, status: 'ready' });
  // The provider now expects another key than the one the owner's account has stored, so the same
  // check that passed before has to ask for a new sign-in.
  model.key = 'another';
  expect(await check()).toMatchObject({ works: false, status: 'sign_in_required' });
});

test('a guest requests more time, and repeated approvals extend the access only once', async () => {
  const { guest, tolva } = lending;
  await lending.lend({ trust_tier: 'client_scoped', duration_days: 7 });
  // Read before the approval, as the extension is added to this end and not to the time of the
  // approval.
  const before = Number((await guest.lease()).expires_at);
  const { listing_id } = await guest.lease();
  const asking = { listing_id, message: 'Please extend my access', ref_creator_id: null };
  await guest.call('POST', '/api/access-requests', asking);
  // Asking again while a request is open must not create a second one; `others` below has to be
  // empty.
  await guest.call('POST', '/api/access-requests', asking);
  const path = '/api/access-requests?role=creator&status=pending';
  const read = async () => (await tolva.call<{ items: Json[] }>('GET', path)).body.items;
  const [request, ...others] = await read();
  expect(others).toEqual([]);
  expect(request).toMatchObject({
    listing_title: 'Tolva',
    requester_email: 'ada@example.test',
    message: 'Please extend my access',
  });
  // The budget isn't used up, so an approval would only give more time and has nothing to renew.
  expect(request).not.toHaveProperty('renews');
  const answer = `/api/access-requests/${request?.request_id}`;
  // For the guest the request doesn't exist on the owner's route: the reply is 404. The request
  // stays open for the owner's approval after it.
  expect((await guest.call('POST', `${answer}/approve`, {})).status).toBe(404);
  // Simulates a double press. Only the first may count: 7 days become 37, not 67.
  for (let press = 0; press < 2; press++) {
    await tolva.call('POST', `${answer}/approve`, { duration_days: 30 });
  }
  expect(await read()).toEqual([]);
  expect((await guest.lease()).expires_at).toBe(before + 30 * DAY);
});

test('approving the request of a guest renews their used-up budget', async () => {
  const { guest, tolva } = lending;
  await lending.lend({ cap_amount: 100 });
  await lending.ask('Hello', { text: 'Good day.' });
  expect((await lending.send('More')).body.code).toBe('ERR_CAP_EXCEEDED');
  const { listing_id } = await guest.lease();
  await guest.call('POST', '/api/access-requests', { listing_id, message: 'More, please' });
  const path = '/api/access-requests?role=creator&status=pending';
  const [request] = (await tolva.call<{ items: Json[] }>('GET', path)).body.items;
  // Before answering, the owner sees what an approval renews and how much each guest has used.
  expect(request?.renews).toEqual({ cap_unit: 'tokens', cap_amount: 100 });
  const { body } = await tolva.call<{ rows: Json[] }>('GET', '/api/bot-invites/sponsor/dashboard');
  // The only guest has caused all of the use, so their own amount has to equal that of the whole
  // invitation.
  const { invite_used_amount: used, grants } = body.rows[0] ?? {};
  expect(grants).toMatchObject([{ guest_email: 'ada@example.test', used_amount: used }]);
  await tolva.call('POST', `/api/access-requests/${request?.request_id}/approve`, {});
  // The amount stays at 100 and the count starts again from zero. Adding to the old amount would
  // show a larger budget with the old use still in it.
  expect(await guest.lease()).toMatchObject({ cap_amount: 100, used_amount: 0 });
  expect((await lending.ask('More', { text: 'With pleasure.' }))?.text).toBe('With pleasure.');
});

/**
 * Fetches the owner's open requests anew on each call, so a test can compare the list before and
 * after a step.
 */
const readRequests = async () => {
  const path = '/api/access-requests?role=creator&status=pending';
  return (await lending.tolva.call<{ items: Json[] }>('GET', path)).body.items;
};

test('a guest’s request appears once in the inbox, and a larger budget closes it', async () => {
  const { guest, tolva } = lending;
  const { invite } = await lending.lend({ cap_amount: 100 });
  await lending.ask('Hello', { text: 'Good day.' });
  const { listing_id } = await guest.lease();
  const ask = () =>
    guest.call('POST', '/api/access-requests', { listing_id, message: 'My secret' });
  await ask();
  await ask();
  tolva.engine.clock.advance(SEEN_TIMEOUT);
  const { rows } = (await tolva.call<{ rows: Json[] }>('GET', '/api/inbox')).body;
  // The guest's email address in the text marks the rows that come from their request.
  const news = rows.filter(({ text }) => String(text).includes('ada@example.test'));
  expect(news).toHaveLength(1);
  // The inbox tells who asks, but leaves out what the guest wrote. The owner reads the message in
  // the request itself.
  expect(JSON.stringify(rows)).not.toContain('My secret');
  expect(await readRequests()).toHaveLength(1);
  const more = { delta_cap_amount: 5000 };
  // Raises the budget from 100 to 5100, which is more than has been used. The request is settled
  // without anyone approving it.
  await tolva.call('POST', `/api/bot-invites/${invite.invite_id}/top-up`, more);
  expect(await readRequests()).toEqual([]);
  expect((await lending.ask('More', { text: 'With pleasure.' }))?.text).toBe('With pleasure.');
});

// Days since the start: `late` joins on day 0 and may stay until day 7, `ada` and `bea` join on
// day 5 and may stay until day 12. All three ask on day 8, when the shared budget is used up but
// only the time of `late` is over.
test('renewing the budget that guests share settles the requests of all whose time is not over', async () => {
  const { tolva, guest: ada } = lending;
  const terms = { trust_tier: 'client_scoped', duration_days: 7, max_redemptions: 3 };
  const invite = await lending.invite({ ...terms, cap_amount: 100 });
  const ask = async (guest: Guest) => {
    const { listing_id } = await guest.lease();
    // The account id serves as the message, so that each request in the owner's list can be traced
    // back to its guest.
    await guest.call('POST', '/api/access-requests', { listing_id, message: guest.accountId });
  };
  const late = new Guest(tolva, 'late@example.test');
  await lending.redeem(invite, late);
  tolva.engine.clock.advance(5 * DAY);
  const bea = new Guest(tolva, 'bea@example.test');
  for (const guest of [ada, bea]) await lending.redeem(invite, guest);
  await lending.ask('Hello', { text: 'Good day.' });
  tolva.engine.clock.advance(3 * DAY);
  for (const guest of [late, ada, bea]) await ask(guest);
  // Approves the request of one guest and returns the messages, that is the account ids, of those
  // whose requests are still open.
  const approve = async (guest: Guest) => {
    const request = (await readRequests()).find(({ message }) => message === guest.accountId);
    await tolva.call('POST', `/api/access-requests/${request?.request_id}/approve`, {});
    return (await readRequests()).map(({ message }) => message);
  };
  // A renewed budget is all that `bea` needed, so her request closes along with that of `ada`.
  // `late` also needs more time, which a budget can't give, so that request stays.
  expect(await approve(ada)).toEqual([late.accountId]);
  // The budget is not used up any more. Another approval only gives that guest more time.
  await ask(bea);
  expect(await approve(late)).toEqual([bea.accountId]);
});

// One answer uses more than 10 tokens. Raising the budget by 1 gives 11, which is still used up,
// so the request stays open; raising it by 5000 later gives 5011 and settles it.
test('too small a budget increase keeps the request open, and the guest sees a refusal', async () => {
  const { guest, tolva } = lending;
  const { invite } = await lending.lend({ cap_amount: 10 });
  await lending.ask('Hello', { text: 'Good day.' });
  const { listing_id } = await guest.lease();
  const ask = () => guest.call('POST', '/api/access-requests', { listing_id, message: 'More' });
  const raiseCap = (delta_cap_amount: number) =>
    tolva.call('POST', `/api/bot-invites/${invite.invite_id}/top-up`, { delta_cap_amount });
  // Reads the refusal from the guest's own list of bots, where it hangs on the lent bot.
  const readRefusedRequest = async () =>
    (await guest.bots()).find(({ shared }) => shared !== undefined)?.refusedRequest;
  await ask();
  await raiseCap(1);
  const [accessRequest] = await readRequests();
  expect([accessRequest?.message, await readRefusedRequest()]).toEqual(['More', undefined]);

  // Opened before the owner declines, so that the frame with the refusal can't be missed. Waiting
  // for it also proves that the guest's page learns of the refusal without asking.
  const page = await tolva.stream(undefined, guest.headers);
  await tolva.call('POST', `/api/access-requests/${accessRequest?.request_id}/decline`, {});
  await page.next((frame) => JSON.stringify(frame).includes(String(accessRequest?.request_id)));
  page.close();
  expect(await readRefusedRequest()).toBe(accessRequest?.request_id);
  // A new request replaces the declined one.
  await ask();
  expect(await readRefusedRequest()).toBeUndefined();
  await raiseCap(5000);
  expect([await readRequests(), await readRefusedRequest()]).toEqual([[], undefined]);
});

/** Archives the guest's bot and deletes it for good. */
async function deleteLentBot(): Promise<void> {
  // The bot is archived first and then deleted with both the name in the body and the confirming
  // header. The request goes out with the guest's headers, so it removes the guest's bot and not
  // the owner's original.
  const { guest, tolva } = lending;
  const bot = (await guest.bots()).find(({ shared }) => shared);
  await guest.call('PATCH', `/api/bots/${bot?.id}`, { hidden: true });
  const certain = { acknowledgedIrreversible: true, confirmName: bot?.name };
  const headers = { ...guest.headers, 'x-tolva-delete-confirm': '2-step' };
  const path = `/api/tolva-bots/${bot?.id}/delete-permanently`;
  expect((await tolva.call('POST', path, certain, headers)).status).toBe(200);
}

// Looking at a request doesn't settle it. Only an answer, or the guest's going, takes it out of
// the inbox, and the test tries both ways of going.
test.each(['leaves', 'deletes the bot'])(
  'a request stays in the owner’s inbox until it is answered or the guest %s',
  async (way) => {
    const { guest, tolva } = lending;
    const { invite } = await lending.lend({ duration_days: 7 });
    const { listing_id, grant_id } = await guest.lease();
    const ask = () => guest.call('POST', '/api/access-requests', { listing_id, message: 'More' });
    // Counts only rows that are still in the "inbox" tab.
    const open = async () => {
      const { rows } = (await tolva.call<{ rows: Json[] }>('GET', '/api/inbox')).body;
      return rows.filter(({ text, tab }) => `${text}`.includes('ada@') && tab === 'inbox');
    };
    await ask();
    const [row] = await open();
    const origin = row?.origin as { threadId: string } | undefined;
    await tolva.call('POST', `/api/threads/${origin?.threadId}/seen`, {});
    // The owner has now seen the thread and read the row, but has not answered.
    await tolva.call('POST', `/api/inbox/${row?.id}/read`, {});
    await ask();
    // The repeated request reuses the same row and doesn't mark it unread again, so a guest can't
    // press the owner by asking over and over.
    expect(await open()).toMatchObject([{ id: row?.id, unread: false, waitsFor: 'access' }]);
    const [accessRequest] = await readRequests();
    await tolva.call('POST', `/api/access-requests/${accessRequest?.request_id}/decline`, {});
    expect(await open()).toEqual([]);

    await ask();
    expect(await open()).toHaveLength(1);
    if (way === 'deletes the bot') await deleteLentBot();
    else await guest.call('POST', `/api/bot-invites/grants/${grant_id}/revoke`, {});
    expect(await open()).toEqual([]);
    expect(await readRequests()).toEqual([]);
    // Going in either way doesn't shut the guest out: the same invitation lets them in again under
    // a new claim.
    expect(await lending.redeem(invite, guest, 'again')).toMatchObject({ ok: true });
    expect(await guest.lease()).toMatchObject({ status: 'active' });
  },
);

test('revoked access cannot be extended', async () => {
  const { guest, tolva } = lending;
  const { invite, taken } = await lending.lend({ duration_days: 7 });
  const { listing_id } = await guest.lease();
  // `listing_id` is kept from before the revocation, because the lease no longer carries it
  // afterwards.
  const ask = () => guest.call('POST', '/api/access-requests', { listing_id });
  await ask();
  const [accessRequest] = await readRequests();
  await tolva.call('POST', `/api/bot-invites/${invite.invite_id}/revoke`, {});
  expect(await readRequests()).toEqual([]);
  expect(await guest.lease()).not.toHaveProperty('listing_id');
  // Tries the three ways that could bring the access back: a new request, approval of the old one
  // and a direct extension. All have to fail with the same code.
  const late = [
    await ask(),
    await tolva.call('POST', `/api/access-requests/${accessRequest?.request_id}/approve`, {}),
    await tolva.call('POST', `/api/leases/${taken.grant_id}/extend`, { add_days: 30 }),
  ];
  expect(late.map(({ body }) => body.code)).toEqual(Array(3).fill('ERR_GRANT_REVOKED'));
});

test('extending expired access restores it', async () => {
  const { taken } = await lending.lend({ trust_tier: 'client_scoped', duration_days: 7 });
  // The 7 days ended 3 days ago. Added to the old end, 30 days would leave only 27; the test
  // expects 30 from now.
  lending.tolva.engine.clock.advance(10 * DAY);
  expect((await lending.send('Hello')).body.code).toBe('ERR_LEASE_EXPIRED_READONLY');
  const more = { add_days: 30, idempotency_key: 'one' };
  const path = `/api/leases/${taken.lease_id}/extend`;
  expect((await lending.guest.call('POST', path, more)).status).toBe(404);
  // Both presses carry the same key, so only the first one counts. The guest's refused call with
  // that key, just before, doesn't use it up for the owner.
  for (let press = 0; press < 2; press++) await lending.tolva.call('POST', path, more);
  expect((await lending.ask('Hello', { text: 'Good day.' }))?.text).toBe('Good day.');
  const left = Number((await lending.guest.lease()).expires_at) - lending.tolva.engine.clock.now();
  // Rounding to whole days ignores the moments that pass between the extension and this reading.
  expect(Math.round(left / DAY)).toBe(30);
});

// Without `duration_days` the access has no end, so the first loan isn't listed. The second has
// one and is.
test('offers the owner more time only for access that ends', async () => {
  const readLeases = async () =>
    (await lending.tolva.call<{ items: Json[] }>('GET', '/api/leases?role=owner')).body.items;
  await lending.lend();
  expect(await readLeases()).toEqual([]);
  const invite = await lending.invite({ duration_days: 7 });
  const { grant_id } = await lending.redeem(invite, lending.guest, 'second');
  expect(await readLeases()).toMatchObject([{ grant_id }]);
});

test('a guest cannot end the owner’s pause by leaving and coming back', async () => {
  const { guest, tolva } = lending;
  const { invite, taken } = await lending.lend();
  const path = `/api/bot-invites/grants/${taken.grant_id}`;
  // Redeems the same invitation under a new claim. The code is undefined when the guest is let in.
  const comeBack = async (claim: string) => (await lending.redeem(invite, guest, claim)).code;
  await tolva.call('POST', `${path}/pause`, {});
  await guest.call('POST', `${path}/revoke`, {});
  // Leaving put the guest's own mark on access that the owner had paused. If that hid the pause,
  // the guest could resume or redeem their way round it.
  expect((await guest.call('POST', `${path}/resume`, {})).status).toBe(409);
  expect(await comeBack('second')).toBe('ERR_GRANT_PAUSED');
  // Sending reports ended access and not the pause, because the guest has left.
  expect((await lending.send('Hello')).body.code).toBe('ERR_LEASE_EXPIRED_READONLY');

  await tolva.call('POST', `${path}/resume`, {});
  // The owner's resume lifts only the pause. It doesn't bring back a guest who has left; they have
  // to redeem the invitation again.
  expect(await guest.lease()).toMatchObject({ ended_by: 'guest' });
  expect(await comeBack('third')).toBeUndefined();
  expect((await lending.ask('Hello', { text: 'Good day.' }))?.text).toBe('Good day.');
});

test.each([
  ['pause', 'ERR_GRANT_PAUSED'],
  ['revoke', 'ERR_INVITE_REVOKED'],
])(
  'after the owner’s “%s”, only a later invitation to the bot lets the guest in',
  async (action, code) => {
    const { tolva, guest } = lending;
    // Both exist before the owner acts, one redeemed and one not. Neither may serve the guest as a
    // way back.
    const [used, unused] = [await lending.invite(), await lending.invite({ max_redemptions: 5 })];
    await lending.redeem(used, guest, 'used');
    const { grant_id } = await lending.redeem(await lending.invite(), guest, 'newest');
    await tolva.call('POST', `/api/bot-invites/grants/${grant_id}/${action}`, {});
    for (const invite of [used, unused]) {
      expect((await lending.redeem(invite, guest, `again ${invite.code}`)).code).toBe(code);
    }
    // The owner's action is aimed at one guest, so the unused invitation still works for somebody
    // else.
    expect((await lending.redeem(unused, new Guest(tolva, 'bob@example.test'))).ok).toBe(true);

    // Puts the next invitation clearly after the owner's action, since only a later one lifts the
    // block.
    tolva.engine.clock.advance(1000);
    await lending.redeem(await lending.invite(), guest, 'later');
    expect((await lending.ask('Hello', { text: 'Good day.' }))?.text).toBe('Good day.');
  },
);

// The first invitation is still good by itself. The code that the guest gets tells how the last
// one ended, which shows that the last one decides.
test.each([
  ['runs out', 'ERR_INVITE_EXPIRED'],
  ['pause', 'ERR_INVITE_PAUSED'],
  ['revoke', 'ERR_INVITE_REVOKED'],
])(
  'a guest does not return to an earlier invitation once the last one is over (%s)',
  async (end, code) => {
    const { tolva, guest } = lending;
    const { invite: first } = await lending.lend();
    const last = await lending.invite({ duration_days: 7 });
    await lending.redeem(last, guest, 'last');
    // The last invitation gives 7 days, so after 8 they are over.
    if (end === 'runs out') tolva.engine.clock.advance(8 * DAY);
    else await tolva.call('POST', `/api/bot-invites/${last.invite_id}/${end}`, {});
    expect((await lending.redeem(first, guest, 'first again')).code).toBe(code);
    await lending.redeem(await lending.invite(), guest, 'new');
    expect((await lending.ask('Hello', { text: 'Good day.' }))?.text).toBe('Good day.');
  },
);

test('guests cannot use a bot that its owner has archived or deleted', async () => {
  const { tolva, guest } = lending;
  const { body: bot } = await tolva.call('POST', '/api/bots', { name: 'Spare' });
  await lending.lend({ sponsor_bot_id: bot.id });
  // Opened while the bot still works, so that it receives the change when the owner deletes the
  // bot.
  const page = await tolva.stream(undefined, guest.headers);
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { hidden: true });
  // An archived bot can return, so this counts as a pause. After the deletion below nothing is
  // left to resume, and the same message gets the code for ended access.
  expect((await lending.send('Hello')).body.code).toBe('ERR_GRANT_PAUSED');
  const certain = { acknowledgedIrreversible: true, confirmName: 'Spare' };
  const path = `/api/tolva-bots/${bot.id}/delete-permanently`;
  await tolva.call('POST', path, certain, { 'x-tolva-delete-confirm': '2-step' });
  // The open page of the guest learns it without a request.
  await page.next((frame) => JSON.stringify(frame).includes('"status":"expired_readonly"'));
  page.close();
  expect((await lending.send('Hello')).body.code).toBe('ERR_LEASE_EXPIRED_READONLY');
});

test('an invitation that requires Telegram waits for the confirmation there', async () => {
  const { guest, tolva } = lending;
  const invite = await lending.invite({ requires_telegram_confirm: true });
  const claim = { code: invite.invite_url, claim_id: 'clm_telegram' };
  const activated = await guest.call('POST', '/api/bots/activate-code', claim);
  expect(activated.body).toMatchObject({ status: 'pending_confirm', bot_id: null });
  const read = async () =>
    (await guest.call<{ items: Json[] }>('GET', '/api/bots/catalog')).body.items;
  expect(await read()).toMatchObject([{ status: 'pending_confirm', title: 'Tolva' }]);
  expect((await lending.send('Hello')).body.code).toBe('ERR_GRANT_PAUSED');
  // Leaving and redeeming again must not get round the confirmation: the new claim is still
  // pending.
  await guest.call('POST', `/api/bot-invites/grants/${activated.body.grant_id}/revoke`, {});
  const returned = { ...claim, claim_id: 'clm_returned' };
  expect((await guest.call('POST', '/api/bots/activate-code', returned)).body).toMatchObject({
    status: 'pending_confirm',
  });
  // Plays the part of the guest saying yes in Telegram.
  await tolva.call('POST', '/__control', {
    do: 'telegram-yes',
    grantId: activated.body.grant_id,
  });
  const [item] = await read();
  expect(item).toMatchObject({ status: 'active', grant_id: activated.body.grant_id });
  // Until the confirmation there was no bot id to show. Now the catalog names one, and that bot is
  // visible in the guest's list.
  expect((await guest.bots()).find(({ id }) => id === item?.bot_id)).toMatchObject({
    hidden: false,
  });
  const unknown = { code: 'TLV-AAAA-AA', claim_id: 'clm_unknown' };
  expect((await guest.call('POST', '/api/bots/activate-code', unknown)).status).toBe(404);
});

test('a backup contains no shared access, and restoring one removes none', async () => {
  const { taken } = await lending.lend();
  const folder = mkdtempSync(join(tmpdir(), 'tolva-backup-'));
  // The backup is taken from the guest's workspace, where the loan is in use.
  const home = workspaceOf(lending.tolva.engine, lending.guest.accountId);
  await takeSnapshot(home, folder);
  const copy = new Database(databasePathIn(folder));
  const tables = ['botInvites', 'grants', 'lentRequests', 'accessRequests'];
  // Each row found would add an entry, so one empty list proves that all four tables are empty.
  expect(tables.flatMap((table) => copy.all(`SELECT 1 FROM ${table}`))).toEqual([]);
  copy.close();
  restoreSnapshot(home, folder);
  rmSync(folder, { recursive: true });
  // The snapshot holds no grants, so restoring it must leave the live ones alone. If it replaced
  // those tables too, the guest would lose the bot.
  expect(await lending.guest.lease()).toMatchObject({ grant_id: taken.grant_id });
  expect((await lending.ask('Hello', { text: 'Good day.' }))?.text).toBe('Good day.');
});
