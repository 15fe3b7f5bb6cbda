import {
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  isNumber,
  isRecord,
  nonEmptyText,
  oneOf,
  parseTime,
  type RawRecord,
} from './coerce';
import { type LimitRecord, normalizeLimit } from './limit';

interface InviteGrant {
  id: string | null;
  isRevoked: boolean;
  /** Null for a guest without an email address. */
  email: string | null;
  /** What the guest has used, in the unit of the limit (tokens or dollars). */
  used: number;
}

/** What an owner shares by one link. */
export interface Invite {
  id: string;
  /** The owner's own name for the invite. */
  label: string;
  botName: string;
  code: string;
  link: string | null;
  tier: string;
  status: 'active' | 'paused' | 'revoked';
  /** New guests can no longer use the link. Earlier guests still can. */
  isShutToNew: boolean;
  endsAt: number | null;
  /** The amount that the guests have spent, in dollars. Null if the limit counts tokens. */
  spent: number | null;
  /** True if the amount is incomplete, because the price of some usage is unknown. */
  hasUnpriced: boolean;
  /**
   * What all guests together may use, in the unit of the limit (tokens or dollars). Null means no
   * limit.
   */
  budget: number | null;
  limit: LimitRecord | undefined;
  /** There is one grant for each guest. */
  grants: InviteGrant[];
  /**
   * The owner's AI account that answers the guests. Null if a free account answers them, which
   * everyone can use.
   */
  accountId: string | null;
  slug: string | null;
  creatorId: string | null;
}

const firstNumber = (...values: unknown[]): number | null => values.find(isNumber) ?? null;

/**
 * Returns the total usage of all guests, or undefined if the engine does not report it for each
 * of them.
 */
function sumUsed(grants: RawRecord[]): number | undefined {
  const amounts = grants.map((grant) => grant.used_amount);
  return amounts.length > 0 && amounts.every(isNumber)
    ? amounts.reduce((sum, amount) => sum + amount, 0)
    : undefined;
}

function readLimit(raw: RawRecord, grants: RawRecord[]): LimitRecord | undefined {
  const { invite_used_amount: used, used_amount: own } = raw;
  const cap = firstNumber(raw.invite_total_cap, raw.cap_amount);
  return normalizeLimit({
    ...raw,
    ...(cap !== null && { cap_amount: cap }),
    // If the quota is unknown, guests cannot be paused at a certain share of it.
    ...(raw.quota_known === false && { sponsor_quota_stop_pct: null }),
    used_amount: used ?? own ?? sumUsed(grants),
  });
}

export function normalizeInvite(value: unknown): Invite {
  const raw = asRecord(value);
  const grants = collect(raw.grants, (grant) => (isRecord(grant) ? grant : null));
  const limit = readLimit(raw, grants);
  const isInTokens = limit?.unit === 'tokens' && limit.unitKnown;
  const sum = grants.reduce((all, grant) => all + (firstNumber(grant.used_amount) ?? 0), 0);
  return {
    id: asSentText(raw.invite_id),
    label: asSentText(raw.label),
    botName: asSentText(asRecord(raw.snapshot).name),
    code: asSentText(raw.code),
    link: nonEmptyText(raw.invite_url) ?? nonEmptyText(raw.short_url),
    tier: asSentText(raw.trust_tier),
    status: oneOf(raw.status, ['paused', 'revoked']) ?? 'active',
    isShutToNew: asTrue(raw.shut_to_new),
    endsAt: parseTime(raw.expires_at),
    spent: isInTokens ? null : (firstNumber(raw.invite_used_amount) ?? sum),
    hasUnpriced: raw.has_unpriced === true,
    budget: firstNumber(raw.invite_total_cap, raw.cap_amount),
    limit,
    grants: grants.map(({ grant_id, status, guest_email, used_amount }) => ({
      id: nonEmptyText(grant_id),
      isRevoked: status === 'revoked',
      email: nonEmptyText(guest_email),
      used: asNumber(used_amount),
    })),
    accountId:
      raw.routing_mode === 'managed_pool'
        ? null
        : (nonEmptyText(raw.sponsor_instance_id) ?? nonEmptyText(raw.allowed_model_id)),
    slug: nonEmptyText(raw.listing_slug),
    creatorId: nonEmptyText(raw.ref_creator_id),
  };
}
