import type { RawRecord } from '../records/coerce';
import { flattenSponsorship } from '../records/sponsorship';
import { langQuery, randomId, sharingFetch, sharingPost } from '../sharingFetch';

const invites = '/api/bot-invites';
const listings = '/api/marketplace/listings';
const part = encodeURIComponent;

/** A new key for each call: who asks twice for money or time means it twice. */
const once = () => ({ idempotency_key: randomId() });

/** Rejects with the reason when an invitation lets nobody in any more. It can be asked before the sign-in,
 * which then counts as invited. */
export const checkInvite = (code: string) =>
  sharingFetch(`/api/cloud-auth/invite?code=${part(code)}`);

type AccessAction = 'pause' | 'resume' | 'revoke';

/** The calls of sharing and of the showcase. Each rejects with an EngineError that bears a code. */
export const SharingApi = {
  createInvite: (body: RawRecord) => sharingPost(invites, body),

  /** By the code or the token of an invite. */
  preview: (code: string) => sharingFetch(`${invites}/preview?code=${part(code)}&${langQuery()}`),

  redeem: async (body: RawRecord) =>
    flattenSponsorship(await sharingPost(`${invites}/redeem`, body)),

  dashboard: () => sharingFetch(`${invites}/sponsor/dashboard`),
  sponsorSubscriptions: () => sharingFetch(`${invites}/sponsor/subscriptions`),
  testSponsorSubscription: (body: RawRecord) =>
    sharingPost(`${invites}/sponsor/subscriptions/test`, body),

  topUp: (inviteId: string, delta: number) =>
    sharingPost(`${invites}/${part(inviteId)}/top-up`, { delta_cap_amount: delta, ...once() }),
  swapModel: (inviteId: string, modelId: string) =>
    sharingPost(`${invites}/${part(inviteId)}/swap-model`, { allowed_model_id: modelId }),
  inviteAction: (inviteId: string, action: AccessAction) =>
    sharingPost(`${invites}/${part(inviteId)}/${action}`),
  grantAction: (grantId: string, action: AccessAction) =>
    sharingPost(`${invites}/grants/${part(grantId)}/${action}`),
  grantModel: (grantId: string, body: RawRecord) =>
    sharingPost(`${invites}/grants/${part(grantId)}/model`, { ...body, ...once() }),

  listings(query: string, offset = 0, limit = 24) {
    const search = new URLSearchParams(query && { q: query });
    search.set('offset', String(offset));
    search.set('limit', String(limit));
    return sharingFetch(`${listings}?${search}&${langQuery()}`);
  },
  listing: (slug: string) => sharingFetch(`${listings}/${part(slug)}?${langQuery()}`),
  publishListing: (body: RawRecord) => sharingPost(listings, body),
  withdrawListing: (slug: string) =>
    sharingFetch(`${listings}/${part(slug)}`, { method: 'DELETE' }),
  report: (slug: string, reason: string, comment?: string) =>
    sharingPost(`${listings}/${part(slug)}/report`, { reason, ...(comment && { comment }) }),

  demoSession: (listingId: string, refCreator: string | null) =>
    sharingPost('/api/demo/sessions', { listing_id: listingId, ref_creator_id: refCreator }),
  demoClaim: (demoId: string, claimToken: string) =>
    sharingPost('/api/demo/claim', { demo_session_id: demoId, claim_token: claimToken }),

  requestAccess: (listingId: string, message: string, refCreator: string | null) =>
    sharingPost('/api/access-requests', {
      listing_id: listingId,
      ...(message && { message }),
      ref_creator_id: refCreator,
    }),
  accessRequests: (role: 'creator' | 'requester', status = 'pending') =>
    sharingFetch(`/api/access-requests?role=${role}&status=${status}`),
  approve: (requestId: string) =>
    sharingPost(`/api/access-requests/${part(requestId)}/approve`, {
      duration_days: 30,
      ...once(),
    }),
  decline: (requestId: string) => sharingPost(`/api/access-requests/${part(requestId)}/decline`),

  leases: (role: 'renter' | 'owner' = 'renter') => sharingFetch(`/api/leases?role=${role}`),
  extendLease: (leaseId: string) =>
    sharingPost(`/api/leases/${part(leaseId)}/extend`, { add_days: 30, ...once() }),
  leaseAction: (leaseId: string, action: string) =>
    sharingPost(`/api/leases/${part(leaseId)}/${action}`),
};
