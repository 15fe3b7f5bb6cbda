/*
 * Lets people lend their bots and borrow those of others over HTTP. Handlers take the workspace
 * from the request context, read the input, and leave the rules to the sharing, showcase and rooms
 * modules, whose results they send beside `ok: true`. An invite is created in the first route
 * group, previewed and redeemed in the second, and the resulting grant can then be extended,
 * paused or revoked. Changes that may settle a waiting request call clearAnsweredRequests last, so
 * that it works from the new state.
 */
import { type Context, Hono } from 'hono';
import { MAX_LENT_APPS, MAX_LENT_FOLDERS } from '../../src/engine/lentComputer';
import { notFound } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { requireOwnScript } from '../base/http/requestGuard';
import { listUsableServices } from '../bot/tools/services';
import { type ApiEnv, workspaceOf } from '../context';
import { activateCode, listBorrowedBots, previewRoomLink } from '../rooms/accessCodes';
import {
  answerAccessRequest,
  approveAfterTopUp,
  listAccessRequests,
  requestAccess,
} from '../sharing/accessRequests';
import {
  createInvite,
  listBotInvites,
  requireInvite,
  requireInviteByCode,
} from '../sharing/botInvites';
import {
  describeInvite,
  describeLease,
  describePreview,
  describeRedeemed,
} from '../sharing/describeSharing';
import { findMissingFolders } from '../sharing/findMissingFolders';
import { listCurrentGrants, listGrantsOfInvite, requireOwnGrant } from '../sharing/grants';
import { limitCodeGuesses } from '../sharing/limitCodeGuesses';
import {
  type AccessAction,
  accessActions,
  changeGrantStatus,
  changeInviteStatus,
  chooseLentModel,
  extendGrant,
  runOnce,
  swapModel,
  topUp,
} from '../sharing/manageSharing';
import { redeemCode, requireUsableInvite } from '../sharing/redeem';
import { listSubscriptions, testSubscription } from '../sharing/subscriptions';
import { readTerms } from '../sharing/terms';
import {
  answerListingRequest,
  clearAnsweredRequests,
  listListingRequests,
  requestListedBot,
} from '../showcase/listingRequests';
import { findVisibleListing, getSlugOfBot } from '../showcase/listings';
import { getGuestOrigin } from './linkOrigins';

/**
 * Finds the path parameter in accessActions, which turns a plain string into an AccessAction
 * without a cast. The route patterns let through only pause, resume and revoke, so notFound is
 * reached only if accessActions lacks one of these words.
 */
function getAction(c: Context<ApiEnv>): AccessAction {
  const action = accessActions.find((one) => one === c.req.param('action'));
  if (!action) throw notFound('action');
  return action;
}

/**
 * Length limit shared by the idempotency_key and claim_id fields.
 */
const KEY = { max: 200 };

/**
 * The braces around the action words matter: /bot-invites/sponsor/missing-apps has the same shape
 * as /bot-invites/:id/:action, and only the fixed list of words keeps the two apart. A new action
 * has to be added to the pattern as well as to accessActions.
 */
export const invites = new Hono<ApiEnv>()
  .post('/bot-invites', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    // Both arguments are evaluated before createInvite runs, so a refused field ends the request
    // before there is an invite.
    const invite = createInvite(w, input.text('sponsor_bot_id'), readTerms(input));
    return c.json({ ok: true, ...describeInvite(w, invite, getGuestOrigin(c)) }, 201);
  })
  .get('/bot-invites/sponsor/dashboard', (c) => {
    const w = c.var.workspace;
    // The slug is looked up by bot and not by invite, so several invites of one bot carry the same
    // listing_slug.
    const rows = listBotInvites(w).map((invite) => ({
      ...describeInvite(w, invite, getGuestOrigin(c)),
      listing_slug: getSlugOfBot(w, invite.botId),
    }));
    return c.json({ ok: true, rows });
  })
  .get('/bot-invites/sponsor/subscriptions', (c) =>
    c.json({ ok: true, ...listSubscriptions(c.var.workspace) }),
  )
  .post('/bot-invites/sponsor/subscriptions/test', async (c) => {
    const input = await readInput(c);
    // The model is optional. If it is absent, testSubscription receives undefined and has to
    // choose for itself.
    const [instanceId, model] = [input.text('instance_id'), input.optionalText('model_id')];
    return c.json({ ok: true, ...(await testSubscription(c.var.workspace, instanceId, model)) });
  })
  .post('/bot-invites/sponsor/missing-folders', async (c) => {
    const input = await readInput(c);
    const [botId, folders] = [input.text('bot_id'), input.texts('names', MAX_LENT_FOLDERS)];
    const missing = await findMissingFolders(c.var.workspace, botId, folders);
    return c.json({ ok: true, missing });
  })
  .post('/bot-invites/sponsor/missing-apps', async (c) => {
    const input = await readInput(c);
    const [botId, apps] = [input.text('bot_id'), input.texts('names', MAX_LENT_APPS)];
    const services = await listUsableServices({ w: c.var.workspace, botId });
    // Names are compared in lower case, but the answer keeps the spelling and order of the
    // request. If the bot can use "calendar", the names "Calendar" and "Notes" give only "Notes"
    // as missing.
    const known = new Set(services.map(({ name }) => name.toLowerCase()));
    return c.json({ ok: true, missing: apps.filter((name) => !known.has(name.toLowerCase())) });
  })
  .post('/bot-invites/:id/top-up', async (c) => {
    const [w, id] = [c.var.workspace, c.req.param('id')];
    const input = await readInput(c);
    // The lower bound excludes zero and negative amounts, so this route cannot be used to reduce a
    // cap. The amount is read before runOnce, so a refused value does not reach it with the key.
    const delta = input.number('delta_cap_amount', 0.01);
    const key = input.optionalText('idempotency_key', KEY);
    // The three steps share one callback, so they are run or skipped together for a given key.
    // Their order counts: the approval relies on the amount having been added, and the clean-up
    // comes after both.
    runOnce(w, key, () => {
      topUp(w, id, delta);
      approveAfterTopUp(w, id);
      clearAnsweredRequests(w);
    });
    // The answer carries nothing from the callback, so a repeated request gets the same body as
    // the first one.
    return c.json({ ok: true });
  })
  .post('/bot-invites/:id/swap-model', async (c) => {
    const model = (await readInput(c)).text('allowed_model_id');
    swapModel(c.var.workspace, c.req.param('id'), model);
    return c.json({ ok: true });
  })
  .post('/bot-invites/:id/:action{pause|resume|revoke}', (c) => {
    changeInviteStatus(c.var.workspace, c.req.param('id'), getAction(c));
    // Has to follow the status change, because the clean-up would otherwise see the invite as it
    // was before.
    clearAnsweredRequests(c.var.workspace);
    return c.json({ ok: true });
  })
  .post('/leases/:id/extend', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    // Accepts 1 to 365 days for one extension. Reading the number outside the callback means that
    // bad input fails before runOnce is involved.
    const days = input.number('add_days', 1, 365);
    runOnce(w, input.optionalText('idempotency_key', KEY), () =>
      extendGrant(w, c.req.param('id'), days),
    );
    return c.json({ ok: true });
  })
  .post('/access-requests/:id/approve', async (c) => {
    // Without duration_days the approval is for 30 days. A given value must lie between 1 and 365.
    const days = (await readInput(c)).optionalNumber('duration_days', 1, 365) ?? 30;
    const [w, id] = [c.var.workspace, c.req.param('id')];
    // The id may belong to either of two kinds of request. answerListingRequest goes first, and a
    // falsy result means that it did not answer this id, so answerAccessRequest takes it. Swapping
    // the two calls would need the other function to report this in the same way.
    if (!answerListingRequest(w, id, days)) answerAccessRequest(w, id, days);
    clearAnsweredRequests(w);
    return c.json({ ok: true });
  })
  .post('/access-requests/:id/decline', (c) => {
    const [w, id] = [c.var.workspace, c.req.param('id')];
    // Passing null in place of a number of days means a refusal. The two kinds of request are
    // tried in the same order as for an approval.
    if (!answerListingRequest(w, id, null)) answerAccessRequest(w, id, null);
    clearAnsweredRequests(w);
    return c.json({ ok: true });
  });

/**
 * Routes for people who use a shared bot. Its owner uses some of them too, because both sides can
 * pause and end a loan.
 */
export const grants = new Hono<ApiEnv>()
  .get('/bot-invites/preview', (c) => {
    const w = c.var.workspace;
    // Otherwise another page could use up the person's attempts.
    requireOwnScript(c);
    // The lookup runs inside the callback so that limitCodeGuesses can see it fail. A missing code
    // becomes an empty string and takes the same path as a wrong one.
    const invite = limitCodeGuesses(w, () => requireInviteByCode(w, c.req.query('code') ?? ''));
    // This check stays outside the limiter, so a correct code whose invite can no longer be used
    // is not handled as a guess.
    requireUsableInvite(w, invite);
    return c.json({ ok: true, preview: describePreview(w, invite) });
  })
  .post('/bot-invites/redeem', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    // The code may arrive in either of two fields. `token` is read only if `code` is absent, so a
    // request with neither is refused because of `token`.
    const code = input.optionalText('code') ?? input.text('token');
    const claimId = input.text('claim_id', KEY);
    const redeemed = await redeemCode(w, { code, claimId });
    return c.json({ ok: true, ...describeRedeemed(w, redeemed) });
  })
  .post('/bot-invites/grants/:id/model', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const modelId = input.text('allowed_model_id');
    return c.json({
      ok: true,
      ...chooseLentModel(w, c.req.param('id'), modelId, input.optionalText('sponsor_instance_id')),
    });
  })
  .post('/bot-invites/grants/:id/:action{pause|resume|revoke}', (c) => {
    const [w, id] = [c.var.workspace, c.req.param('id')];
    changeGrantStatus(w, id, getAction(c));
    // The requests to clear are those of the bot's owner, so the workspace is looked up from the
    // invite's ownerId instead of using w. This happens after the status change, so
    // requireOwnGrant must still find a grant that has just been revoked.
    clearAnsweredRequests(workspaceOf(w, requireOwnGrant(w, id).invite.ownerId));
    return c.json({ ok: true });
  })
  .get('/bots/catalog', (c) => c.json({ ok: true, items: listBorrowedBots(c.var.workspace) }))
  .get('/bots/activate-code', (c) => {
    const w = c.var.workspace;
    // Otherwise another page could use up the person's attempts.
    requireOwnScript(c);
    const link = c.req.query('code') ?? '';
    // The whole preview runs inside the limiter, unlike the preview of an invite, where only the
    // lookup does.
    return c.json({ ok: true, ...limitCodeGuesses(w, () => previewRoomLink(w, link)) });
  })
  .post('/bots/activate-code', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const [code, claimId] = [input.text('code'), input.text('claim_id', KEY)];
    return c.json({ ok: true, ...(await activateCode(w, code, claimId)) });
  })
  .get('/leases', (c) => {
    const w = c.var.workspace;
    // Only the exact value "owner" selects the lending side. Any other role, or none, lists the
    // loans that the person has received.
    const isOwner = c.req.query('role') === 'owner';
    // The owner's page offers more time for each of these, so it gets none without an end.
    const all = isOwner
      ? listBotInvites(w)
          .flatMap(({ id }) => listGrantsOfInvite(w, id))
          .filter(({ endsAt }) => endsAt !== null)
      : listCurrentGrants(w);
    // A grant holds only the id of its invite, so the invite is fetched for each grant before both
    // are described together.
    const items = all.map((grant) => describeLease(w, grant, requireInvite(w, grant.inviteId)));
    return c.json({ ok: true, items });
  })
  .post('/access-requests', async (c) => {
    const input = await readInput(c);
    const message = input.optionalText('message', { max: 2000 }) ?? '';
    const [w, id] = [c.var.workspace, input.text('listing_id')];
    const listing = findVisibleListing(w, id);
    if (listing) return c.json({ ok: true, bot_id: requestListedBot(w, listing, message) }, 201);
    // The id does not belong to a listing. It is then the grant of a bot that the person already
    // has, for which more access is requested.
    requestAccess(w, id, message);
    // There is no bot_id here. Its presence in the other answer tells the client that the request
    // was for a listed bot.
    return c.json({ ok: true }, 201);
  })
  .get('/access-requests', (c) => {
    const side = c.req.query('role') === 'creator' ? 'creator' : 'requester';
    const [w, status] = [c.var.workspace, c.req.query('status') ?? 'pending'];
    // The two lists are joined one after the other and not sorted together, so a newer access
    // request can stand behind an older listing request.
    const items = [...listListingRequests(w, side, status), ...listAccessRequests(w, side, status)];
    return c.json({ ok: true, items });
  });
