import { asRecord, asTrue, nonEmptyText, type RawRecord } from './coerce';
import { normalizeShare, type Share } from './share';
import { normalizeShareTerms, type ShareTerms } from './shareTerms';
import { flattenSponsorship } from './sponsorship';

/** What a guest receives for an invite code. */
export interface Redemption {
  /** The guest still has to confirm in Telegram. */
  isWaiting: boolean;
  /** The guest's own copy of the bot; null until the engine has created it. */
  botId: string | null;
  grantId: string | null;
  leaseId: string | null;
  canUseComputer: boolean;
  share: Share;
  terms: ShareTerms;
}

export function normalizeRedemption(response: RawRecord): Redemption {
  const raw = flattenSponsorship(response);
  return {
    isWaiting: raw.status === 'pending_confirm',
    botId: nonEmptyText(raw.redeemer_bot_id),
    grantId: nonEmptyText(raw.grant_id),
    leaseId: nonEmptyText(raw.lease_id),
    canUseComputer: asTrue(raw.local_bridge_allowed),
    share: normalizeShare(raw),
    terms: { ...normalizeShareTerms(asRecord(raw.sponsorship)), ...normalizeShareTerms(raw) },
  };
}
