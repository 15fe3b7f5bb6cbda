import { newUuid } from '../newUuid';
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
import { langQuery, sharingFetch, sharingPost } from '../sharingFetch';

const invitesPath = '/api/bot-invites';
const listings = '/api/marketplace/listings';
const encode = encodeURIComponent;

/**
 * The engine ignores a second request with the same key. Without a key from the caller, each call
 * is a new request.
 */
const idempotencyKey = (key = newUuid()) => ({ idempotency_key: key });

/** The room or bot that an invite link opens. */
export interface InviteTarget {
  title: string;
  /** The name of the person who invites, if known. */
  host: string | null;
  /** The masked e-mail address of the only person who may use the link, if there is one. */
  address: string | null;
}

/**
 * Returns what an invite link opens. Rejects with the reason if the invite is no longer valid.
 * Also works before sign-in: the engine then remembers the invite and lets the new user in.
 */
export async function checkInvite(code: string): Promise<InviteTarget | null> {
  const { room, bot } = await sharingFetch(`/api/cloud-auth/invite?code=${encode(code)}`);
  return normalizeInviteTarget(room ?? bot);
}

export function normalizeInviteTarget(value: unknown): InviteTarget | null {
  const { title, host, address } = asRecord(value);
  const shown = nonEmptyText(title);
  return shown === null
    ? null
    : { title: shown, host: nonEmptyText(host), address: nonEmptyText(address) };
}

type AccessAction = 'pause' | 'resume' | 'revoke';

/** Requests for sharing and for the showcase. Each rejects with an EngineError that has a code. */
export const SharingApi = {
  createInvite: async (body: object): Promise<Invite> =>
    normalizeInvite(await sharingPost(invitesPath, body)),

  /** Accepts the code or the token of an invite. */
  async preview(code: string): Promise<Invitation> {
    const response = await sharingFetch(
      `${invitesPath}/preview?code=${encode(code)}&${langQuery()}`,
    );
    return normalizeInvitation(response.preview);
  },

  redeem: async (body: object): Promise<Redemption> =>
    normalizeRedemption(await sharingPost(`${invitesPath}/redeem`, body)),

  /** Returns what the user has shared. */
  async dashboard(): Promise<Invite[]> {
    const { rows } = await sharingFetch(`${invitesPath}/sponsor/dashboard`);
    return collect(rows, normalizeInvite).filter(({ id }) => id);
  },
  sponsorSubscriptions: async (): Promise<SponsorSubscription[]> =>
    normalizeSubscriptions(await sharingFetch(`${invitesPath}/sponsor/subscriptions`)),
  testSponsorSubscription: async (body: object): Promise<SubscriptionTest> =>
    normalizeSubscriptionTest(await sharingPost(`${invitesPath}/sponsor/subscriptions/test`, body)),

  /** Returns those of the names that an owner cannot lend with a bot, because they don't exist. */
  async findMissing(kind: 'folders' | 'apps', botId: string, names: string[]): Promise<string[]> {
    const request = { bot_id: botId, names };
    const { missing } = await sharingPost(`${invitesPath}/sponsor/missing-${kind}`, request);
    return collect(missing, nonEmptyText);
  },

  topUp: (inviteId: string, delta: number, key?: string) =>
    sharingPost(`${invitesPath}/${encode(inviteId)}/top-up`, {
      delta_cap_amount: delta,
      ...idempotencyKey(key),
    }),
  swapModel: (inviteId: string, modelId: string) =>
    sharingPost(`${invitesPath}/${encode(inviteId)}/swap-model`, { allowed_model_id: modelId }),
  inviteAction: (inviteId: string, action: AccessAction) =>
    sharingPost(`${invitesPath}/${encode(inviteId)}/${action}`),
  grantAction: (grantId: string, action: AccessAction) =>
    sharingPost(`${invitesPath}/grants/${encode(grantId)}/${action}`),
  /** Changes the model that a guest's bot uses. Returns the new model if the engine reports it. */
  async grantModel(grantId: string, body: object) {
    const path = `${invitesPath}/grants/${encode(grantId)}/model`;
    const response = await sharingPost(path, { ...body, ...idempotencyKey() });
    return {
      model: nonEmptyText(response.allowed_model_id),
      label: nonEmptyText(response.model_label)?.trim(),
    };
  },

  async listings(query: string, offset = 0, limit = 24) {
    const search = new URLSearchParams(query && { q: query });
    search.set('offset', String(offset));
    search.set('limit', String(limit));
    const response = await sharingFetch(`${listings}?${search}&${langQuery()}`);
    const items = collect(response.items, (item) =>
      isRecord(item) ? normalizeListing(item) : null,
    );
    return { items, total: asNumber(response.total, offset + items.length) };
  },
  async listing(slug: string): Promise<CatalogListing> {
    const response = await sharingFetch(`${listings}/${encode(slug)}?${langQuery()}`);
    return normalizeListing(response.listing);
  },
  publishListing: async (body: object): Promise<CatalogListing> =>
    normalizeListing((await sharingPost(listings, body)).listing),
  withdrawListing: (slug: string) =>
    sharingFetch(`${listings}/${encode(slug)}`, { method: 'DELETE' }),
  report: (slug: string, reason: string, comment?: string) =>
    sharingPost(`${listings}/${encode(slug)}/report`, { reason, ...(comment && { comment }) }),

  async demoSession(listingId: string, refCreator: string | null): Promise<DemoSession> {
    const request = { listing_id: listingId, ref_creator_id: refCreator };
    return normalizeDemoSession(await sharingPost('/api/demo/sessions', request));
  },
  demoClaim: (demoId: string, claimToken: string) =>
    sharingPost('/api/demo/claim', { demo_session_id: demoId, claim_token: claimToken }),

  /**
   * Asks the owner of a showcase bot for access. Returns the id of the bot if it needs no
   * approval.
   */
  async requestAccess(listingId: string, message: string, refCreator: string | null) {
    const response = await sharingPost('/api/access-requests', {
      listing_id: listingId,
      ...(message && { message }),
      ref_creator_id: refCreator,
    });
    return nonEmptyText(response.bot_id);
  },
  async accessRequests(
    role: 'creator' | 'requester',
    status = 'pending',
  ): Promise<AccessRequest[]> {
    const { items } = await sharingFetch(`/api/access-requests?role=${role}&status=${status}`);
    return collect(items, normalizeAccessRequest);
  },
  approve: (requestId: string) =>
    sharingPost(`/api/access-requests/${encode(requestId)}/approve`, {
      duration_days: 30,
      ...idempotencyKey(),
    }),
  decline: (requestId: string) => sharingPost(`/api/access-requests/${encode(requestId)}/decline`),

  async leases(role: 'renter' | 'owner' = 'renter'): Promise<Lease[]> {
    const { items } = await sharingFetch(`/api/leases?role=${role}`);
    return collect(items, (item) => (isRecord(item) ? normalizeLease(item) : null));
  },
  extendLease: (leaseId: string, key?: string) =>
    sharingPost(`/api/leases/${encode(leaseId)}/extend`, { add_days: 30, ...idempotencyKey(key) }),
  leaseAction: (leaseId: string, action: string) =>
    sharingPost(`/api/leases/${encode(leaseId)}/${action}`),
};
