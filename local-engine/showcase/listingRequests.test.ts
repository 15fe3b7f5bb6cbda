/*
 * Checks over HTTP what happens when a guest who has a bot on loan asks for it again in Explore.
 * Before each test, a new lending setup publishes its bot, and `listingId` keeps the id that
 * requests refer to. A test lends the bot, sends a request as the guest, approves it as the owner
 * and reads the guest's lease. Access that still works is renewed with its own terms, while paused
 * access or access without a model gives way to a new loan.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Lending } from '../sharing/testSharing';

type Json = Record<string, unknown>;

const DAY = 24 * 3600_000;
/** Better than what anybody gets from Explore. */
const goodTerms = { include_knowledge: true, cap_amount: 9_000_000, duration_days: 60 };

let lending: Lending;
let listingId: string;
beforeEach(async () => {
  lending = await Lending.start();
  const entry = { source_bot_id: lending.botId, title: 'Garden Helper', tagline: 'Knows plants' };
  const { body } = await lending.tolva.call<{ listing: Json }>(
    'POST',
    '/api/marketplace/listings',
    { ...entry, demo_enabled: true },
  );
  listingId = String(body.listing.listing_id);
});
afterEach(() => lending.remove());

const requestInExplore = () =>
  lending.guest.call('POST', '/api/access-requests', { listing_id: listingId, message: 'Please' });

/**
 * Returns the request as the owner saw it before approving, so tests can look for `renews` in it.
 * The empty body leaves the number of days to the route.
 */
async function approve(): Promise<Json | undefined> {
  const path = '/api/access-requests?role=creator&status=pending';
  const [request] = (await lending.tolva.call<{ items: Json[] }>('GET', path)).body.items;
  await lending.tolva.call('POST', `/api/access-requests/${request?.request_id}/approve`, {});
  return request;
}

test('a guest who requests their bot in Explore keeps its terms, with more time', async () => {
  await lending.lend(goodTerms);
  const before = await lending.guest.lease();
  await requestInExplore();
  expect(await approve()).not.toHaveProperty('renews');
  // The 30 days are added to the old end, not to the present: a loan of 60 days now ends 90 days
  // after lending. The rest of the lease must stay equal.
  const expires_at = Number(before.expires_at) + 30 * DAY;
  expect(await lending.guest.lease()).toEqual({ ...before, expires_at });
  expect((await lending.readMessages()).at(-1)?.text).toMatch(/^You asked for me, and here I am\./);
});

test('the owner sees that approving a request from Explore renews a used-up budget', async () => {
  await lending.lend({ ...goodTerms, cap_amount: 100 });
  await lending.ask('Hello', { text: 'Good day.' });
  await requestInExplore();
  expect(await approve()).toMatchObject({ renews: { cap_unit: 'tokens', cap_amount: 100 } });
  // The size of the budget stays at 100 tokens and only its use starts again from 0, so the bot
  // can answer once more.
  const renewed = { include_knowledge: true, cap_amount: 100, used_amount: 0 };
  expect(await lending.guest.lease()).toMatchObject(renewed);
});

test.each([
  ['one guest', 'grants/', 'grant_id'],
  ['all guests of an invitation', '', 'invite_id'],
])('approving a request from Explore lets a guest in after a pause of %s', async (_, path, id) => {
  const { taken } = await lending.lend(goodTerms);
  await lending.tolva.call('POST', `/api/bot-invites/${path}${taken[id]}/pause`, {});
  expect(await lending.guest.lease()).toMatchObject({ status: 'paused' });
  // Gives the request and the new access a later time than the loan that was paused.
  lending.tolva.engine.clock.advance(1000);
  await requestInExplore();
  await approve();
  expect(await lending.guest.lease()).toMatchObject({ status: 'active' });
});

test('approving a request from Explore replaces access that the guest paused, or whose model is gone', async () => {
  const { guest, tolva, instanceId } = lending;
  const { taken } = await lending.lend(goodTerms);
  await guest.call('POST', `/api/bot-invites/grants/${taken.grant_id}/pause`, {});
  await requestInExplore();
  await approve();
  expect(await guest.lease()).toMatchObject({ status: 'active' });

  // The second part takes the lent model away. Another model is connected before the sign-out, so
  // that a new loan has something to answer with.
  await tolva.connectModel(lending.model, 'priced');
  await tolva.call('POST', `/api/instances/${instanceId}/auth/sign-out`);
  await requestInExplore();
  await approve();
  expect(await lending.ask('Hello', { text: 'Good day.' })).toMatchObject({ text: 'Good day.' });
});

test('a demo saved during a pause does not replace the paused access', async () => {
  const { taken } = await lending.lend(goodTerms);
  const { guest, tolva } = lending;
  const before = await guest.lease();
  const change = (action: string) =>
    tolva.call('POST', `/api/bot-invites/grants/${taken.grant_id}/${action}`, {});
  await change('pause');
  const demo = (await tolva.call('POST', '/api/demo/sessions', { listing_id: listingId })).body;
  const { demo_session_id, claim_token } = demo;
  const turn = { demo_session_id, request_id: 'dreq_1', message: 'Hello' };
  expect((await tolva.call('POST', '/api/demo/turn', turn)).status).toBe(200);
  const saved = await guest.call('POST', '/api/demo/claim', { demo_session_id, claim_token });
  expect(saved.status).toBe(200);
  // If saving the demo had replaced the paused loan, the lease would now show the terms of the
  // demo instead of those read before the pause.
  await change('resume');
  expect(await guest.lease()).toEqual(before);
});
