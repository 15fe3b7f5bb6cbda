import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { notFound } from '../base/http/refusal';
import { type ApiEnv, workspaceOf } from '../context';
import { activate, listCatalog } from '../rooms/catalog';
import {
  answerRequest,
  askForAccess,
  listRequests,
  settleRequests,
} from '../sharing/accessRequests';
import {
  describeInvite,
  describeLease,
  describePreview,
  describeRedeemed,
} from '../sharing/describe';
import { currentGrants, findGrant, grantsOfInvite } from '../sharing/grants';
import { createInvite, listInvites, lookUpInvite, readInviteOf } from '../sharing/invites';
import {
  type AccessAction,
  accessActions,
  actOnGrant,
  actOnInvite,
  chooseModel,
  extend,
  onceFor,
  swapModel,
  topUp,
} from '../sharing/manage';
import { needOpenFor, redeem } from '../sharing/redeem';
import { listSubscriptions, testSubscription } from '../sharing/subscriptions';
import { readTerms } from '../sharing/terms';
import { tryCode } from '../sharing/tryCode';
import { lookUpListing, slugOfBot } from '../showcase/listings';
import { answerWish, endNewsOfWishes, listWishes, wishFor } from '../showcase/wishes';
import { guestOrigin } from './originElsewhere';

function actionIn(c: Context<ApiEnv>): AccessAction {
  const action = accessActions.find((one) => one === c.req.param('action'));
  if (!action) throw notFound('action');
  return action;
}

const KEY = { max: 200 };

/** What an owner lends, and what became of it. */
export const invites = new Hono<ApiEnv>()
  .post('/bot-invites', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const invite = createInvite(w, input.text('sponsor_bot_id'), readTerms(input));
    return c.json({ ok: true, ...describeInvite(w, invite, guestOrigin(c)) }, 201);
  })
  .get('/bot-invites/sponsor/dashboard', (c) => {
    const w = c.var.workspace;
    const rows = listInvites(w).map((invite) => ({
      ...describeInvite(w, invite, guestOrigin(c)),
      listing_slug: slugOfBot(w, invite.botId),
    }));
    return c.json({ ok: true, rows });
  })
  .get('/bot-invites/sponsor/subscriptions', (c) =>
    c.json({ ok: true, ...listSubscriptions(c.var.workspace) }),
  )
  .post('/bot-invites/sponsor/subscriptions/test', async (c) => {
    const input = await readInput(c);
    const [instanceId, model] = [input.text('instance_id'), input.optionalText('model_id')];
    return c.json({ ok: true, ...(await testSubscription(c.var.workspace, instanceId, model)) });
  })
  .post('/bot-invites/:id/top-up', async (c) => {
    const [w, id] = [c.var.workspace, c.req.param('id')];
    const input = await readInput(c);
    const delta = input.number('delta_cap_amount', 0.01);
    const key = input.optionalText('idempotency_key', KEY);
    onceFor(w, key, () => {
      topUp(w, id, delta);
      settleRequests(w, id);
      endNewsOfWishes(w);
    });
    return c.json({ ok: true });
  })
  .post('/bot-invites/:id/swap-model', async (c) => {
    const model = (await readInput(c)).text('allowed_model_id');
    swapModel(c.var.workspace, c.req.param('id'), model);
    return c.json({ ok: true });
  })
  .post('/bot-invites/:id/:action{pause|resume|revoke}', (c) => {
    actOnInvite(c.var.workspace, c.req.param('id'), actionIn(c));
    endNewsOfWishes(c.var.workspace);
    return c.json({ ok: true });
  })
  .post('/leases/:id/extend', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const days = input.number('add_days', 1, 365);
    onceFor(w, input.optionalText('idempotency_key', KEY), () =>
      extend(w, c.req.param('id'), days),
    );
    return c.json({ ok: true });
  })
  .post('/access-requests/:id/approve', async (c) => {
    const days = (await readInput(c)).optionalNumber('duration_days', 1, 365) ?? 30;
    const [w, id] = [c.var.workspace, c.req.param('id')];
    if (!answerWish(w, id, days)) answerRequest(w, id, days);
    endNewsOfWishes(w);
    return c.json({ ok: true });
  })
  .post('/access-requests/:id/decline', (c) => {
    const [w, id] = [c.var.workspace, c.req.param('id')];
    if (!answerWish(w, id, null)) answerRequest(w, id, null);
    endNewsOfWishes(w);
    return c.json({ ok: true });
  });

/** What a guest does with it. Both sides may pause and end a grant. */
export const grants = new Hono<ApiEnv>()
  .get('/bot-invites/preview', (c) => {
    const w = c.var.workspace;
    const invite = tryCode(w, () => lookUpInvite(w, c.req.query('code') ?? ''));
    needOpenFor(w, invite);
    return c.json({ ok: true, preview: describePreview(w, invite) });
  })
  .post('/bot-invites/redeem', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const words = input.optionalText('code') ?? input.text('token');
    const claimId = input.text('claim_id', KEY);
    const redeemed = tryCode(w, () => redeem(w, { words, claimId }));
    return c.json({ ok: true, ...describeRedeemed(w, redeemed) });
  })
  .post('/bot-invites/grants/:id/model', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const wanted = input.text('allowed_model_id');
    return c.json({
      ok: true,
      ...chooseModel(w, c.req.param('id'), wanted, input.optionalText('sponsor_instance_id')),
    });
  })
  .post('/bot-invites/grants/:id/:action{pause|resume|revoke}', (c) => {
    const [w, id] = [c.var.workspace, c.req.param('id')];
    actOnGrant(w, id, actionIn(c));
    endNewsOfWishes(workspaceOf(w, findGrant(w, id).invite.ownerId));
    return c.json({ ok: true });
  })
  .get('/bots/catalog', (c) => c.json({ ok: true, items: listCatalog(c.var.workspace) }))
  .post('/bots/activate-code', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const [code, claimId] = [input.text('code'), input.text('claim_id', KEY)];
    return c.json({ ok: true, ...tryCode(w, () => activate(w, code, claimId)) });
  })
  .get('/leases', (c) => {
    const w = c.var.workspace;
    const isOwner = c.req.query('role') === 'owner';
    const all = isOwner
      ? listInvites(w).flatMap(({ id }) => grantsOfInvite(w, id))
      : currentGrants(w);
    const items = all.map((grant) => describeLease(w, grant, readInviteOf(w, grant.inviteId)));
    return c.json({ ok: true, items });
  })
  .post('/access-requests', async (c) => {
    const input = await readInput(c);
    const message = input.optionalText('message', { max: 2000 }) ?? '';
    const [w, id] = [c.var.workspace, input.text('listing_id')];
    const listing = lookUpListing(w, id);
    if (listing) return c.json({ ok: true, bot_id: wishFor(w, listing, message) }, 201);
    // Whoever has a bot already asks by the name of its grant.
    askForAccess(w, id, message);
    return c.json({ ok: true }, 201);
  })
  .get('/access-requests', (c) => {
    const side = c.req.query('role') === 'creator' ? 'creator' : 'requester';
    const [w, status] = [c.var.workspace, c.req.query('status') ?? 'pending'];
    const items = [...listWishes(w, side, status), ...listRequests(w, side, status)];
    return c.json({ ok: true, items });
  });
