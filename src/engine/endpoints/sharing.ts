import { type AccessRequest, normalizeAccessRequest } from '../records/accessRequest';
import { asNumber, asRecord, collect, isRecord, nonEmptyText } from '../records/coerce';
import { type DemoSession, normalizeDemoSession } from '../records/demoSession';
import { type Invitation, normalizeInvitation } from '../records/invitation';
import { type Invite, normalizeInvite } from '../records/invite';
import { type Lease, normalizeLease } from '../records/lease';
import { type CatalogListing, normalizeListing } from '../records/listing';
import { normalizeRedemption, type Redemption } from '../records/redemption';
import {
  normalizeSubscriptions,
  normalizeSubscriptionTest,
  type SponsorSubscription,
  type SubscriptionTest,
} from '../records/subscription';
import { langQuery, randomId, sharingFetch, sharingPost } from '../sharingFetch';

const invites = '/api/bot-invites';
const listings = '/api/marketplace/listings';
const part = encodeURIComponent;

/** A new key for each call: who asks twice for money or time means it twice. */
const once = () => ({ idempotency_key: randomId() });

/** The room or the bot to which a link leads, and who invites there if they have given a name. */
export interface InviteGoal {
  title: string;
  host: string | null;
}

/** Rejects with the reason when an invitation lets nobody in any more. It can be asked before the sign-in,
 * which then counts as invited. */
export async function checkInvite(code: string): Promise<InviteGoal | null> {
  const { room, bot } = await sharingFetch(`/api/cloud-auth/invite?code=${part(code)}`);
  const { title, host } = asRecord(room ?? bot);
  const shown = nonEmptyText(title);
  return shown === null ? null : { title: shown, host: nonEmptyText(host) };
}

type AccessAction = 'pause' | 'resume' | 'revoke';

/** The calls of sharing and of the showcase. Each rejects with an EngineError that bears a code. */
export const SharingApi = {
  createInvite: async (body: object): Promise<Invite> =>
    normalizeInvite(await sharingPost(invites, body)),

  /** By the code or the token of an invite. */
  async preview(code: string): Promise<Invitation> {
    const answer = await sharingFetch(`${invites}/preview?code=${part(code)}&${langQuery()}`);
    return normalizeInvitation(answer.preview);
  },

  redeem: async (body: object): Promise<Redemption> =>
    normalizeRedemption(await sharingPost(`${invites}/redeem`, body)),

  /** What this person has lent. */
  async dashboard(): Promise<Invite[]> {
    const { rows } = await sharingFetch(`${invites}/sponsor/dashboard`);
    return collect(rows, normalizeInvite).filter(({ id }) => id);
  },
  sponsorSubscriptions: async (): Promise<SponsorSubscription[]> =>
    normalizeSubscriptions(await sharingFetch(`${invites}/sponsor/subscriptions`)),
  testSponsorSubscription: async (body: object): Promise<SubscriptionTest> =>
    normalizeSubscriptionTest(await sharingPost(`${invites}/sponsor/subscriptions/test`, body)),

  topUp: (inviteId: string, delta: number) =>
    sharingPost(`${invites}/${part(inviteId)}/top-up`, { delta_cap_amount: delta, ...once() }),
  swapModel: (inviteId: string, modelId: string) =>
    sharingPost(`${invites}/${part(inviteId)}/swap-model`, { allowed_model_id: modelId }),
  inviteAction: (inviteId: string, action: AccessAction) =>
    sharingPost(`${invites}/${part(inviteId)}/${action}`),
  grantAction: (grantId: string, action: AccessAction) =>
    sharingPost(`${invites}/grants/${part(grantId)}/${action}`),
  /** Resolves to the model on which the bot answers now, as far as the engine tells it. */
  async grantModel(grantId: string, body: object) {
    const path = `${invites}/grants/${part(grantId)}/model`;
    const answer = await sharingPost(path, { ...body, ...once() });
    return {
      model: nonEmptyText(answer.allowed_model_id),
      label: nonEmptyText(answer.model_label)?.trim(),
    };
  },

  async listings(query: string, offset = 0, limit = 24) {
    const search = new URLSearchParams(query && { q: query });
    search.set('offset', String(offset));
    search.set('limit', String(limit));
    const answer = await sharingFetch(`${listings}?${search}&${langQuery()}`);
    const items = collect(answer.items, (item) => (isRecord(item) ? normalizeListing(item) : null));
    return { items, total: asNumber(answer.total, offset + items.length) };
  },
  async listing(slug: string): Promise<CatalogListing> {
    const answer = await sharingFetch(`${listings}/${part(slug)}?${langQuery()}`);
    return normalizeListing(answer.listing);
  },
  publishListing: async (body: object): Promise<CatalogListing> =>
    normalizeListing((await sharingPost(listings, body)).listing),
  withdrawListing: (slug: string) =>
    sharingFetch(`${listings}/${part(slug)}`, { method: 'DELETE' }),
  report: (slug: string, reason: string, comment?: string) =>
    sharingPost(`${listings}/${part(slug)}/report`, { reason, ...(comment && { comment }) }),

  async demoSession(listingId: string, refCreator: string | null): Promise<DemoSession> {
    const wish = { listing_id: listingId, ref_creator_id: refCreator };
    return normalizeDemoSession(await sharingPost('/api/demo/sessions', wish));
  },
  demoClaim: (demoId: string, claimToken: string) =>
    sharingPost('/api/demo/claim', { demo_session_id: demoId, claim_token: claimToken }),

  /** Resolves to the id of the bot where nobody has to be asked for it. */
  async requestAccess(listingId: string, message: string, refCreator: string | null) {
    const answer = await sharingPost('/api/access-requests', {
      listing_id: listingId,
      ...(message && { message }),
      ref_creator_id: refCreator,
    });
    return nonEmptyText(answer.bot_id);
  },
  async accessRequests(
    role: 'creator' | 'requester',
    status = 'pending',
  ): Promise<AccessRequest[]> {
    const { items } = await sharingFetch(`/api/access-requests?role=${role}&status=${status}`);
    return collect(items, normalizeAccessRequest);
  },
  approve: (requestId: string) =>
    sharingPost(`/api/access-requests/${part(requestId)}/approve`, {
      duration_days: 30,
      ...once(),
    }),
  decline: (requestId: string) => sharingPost(`/api/access-requests/${part(requestId)}/decline`),

  async leases(role: 'renter' | 'owner' = 'renter'): Promise<Lease[]> {
    const { items } = await sharingFetch(`/api/leases?role=${role}`);
    return collect(items, (item) => (isRecord(item) ? normalizeLease(item) : null));
  },
  extendLease: (leaseId: string) =>
    sharingPost(`/api/leases/${part(leaseId)}/extend`, { add_days: 30, ...once() }),
  leaseAction: (leaseId: string, action: string) =>
    sharingPost(`/api/leases/${part(leaseId)}/${action}`),
};
