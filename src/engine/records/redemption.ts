import { asRecord, asTrue, isRecord, nonEmptyText, type RawRecord } from './coerce';
import { normalizeShare, type Share } from './share';
import { normalizeShareTerms, type ShareTerms } from './shareTerms';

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

const nestedFields = [
  'sponsor_instance_id',
  'allowed_model_id',
  'allowed_models',
  'provider_label',
  'model_label',
  'sponsor_display_name',
  'share_kind',
  'grant_id',
  'history_transferred_count',
  'lease_id',
  'cap_amount',
  'cap_unit',
  'redeemer_bot_id',
  'local_bridge_allowed',
  'status',
  'invite_id',
];

/**
 * Some responses contain the fields above in an object `sponsorship`. Copies them to the top
 * level, where all readers expect them.
 */
function flattenSponsorship(response: RawRecord): RawRecord {
  const { sponsorship } = response;
  if (!isRecord(sponsorship)) return response;
  const missing = nestedFields.filter(
    (name) => response[name] === undefined && name in sponsorship,
  );
  return { ...response, ...Object.fromEntries(missing.map((name) => [name, sponsorship[name]])) };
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
