import {
  asRecord,
  asSentText,
  httpUrlOrNull,
  isNumber,
  nonEmptyText,
  oneOf,
  parseTime,
  type RawRecord,
} from './coerce';
import { type LimitRecord, normalizeLimit } from './limit';
import { normalizeShare, type Share } from './share';

/** A shared bot, as its guest and its owner see it. */
export interface Lease {
  id: string | null;
  grantId: string | null;
  /** The id of the bot in the guest's workspace. */
  botId: string | null;
  /** As the engine sends it: `active`, `paused`, `pending_confirm` or `expired_readonly`. */
  status: string;
  /** True if the guest paused the bot, not the owner. */
  isOwnPause: boolean;
  /** Who ended the lease; null if it expired or is still active. */
  endedBy: 'owner' | 'guest' | null;
  /** Null if the lease has no end. */
  endsAt: number | null;
  /**
   * The id of the bot's entry in the showcase. The guest needs it to ask the owner for more
   * usage.
   */
  listingId: string | null;
  authorPage: string | null;
  templateId: string | null;
  /** The guest has completed a first task with the bot. */
  hasFirstResult: boolean;
  limit: LimitRecord | undefined;
  share: Share;
}

/** A dollar budget may be in separate fields, in addition to the limit or instead of it. */
function readLimit(raw: RawRecord): LimitRecord | undefined {
  const { budget_cap_usd: cap, budget_used_usd: used, budget_pct: pct } = raw;
  return normalizeLimit({
    ...raw,
    ...(isNumber(cap) && { cap_unit: 'usd', cap_amount: cap, used_amount: used ?? 0 }),
    ...(isNumber(pct) && { usage_pct: pct }),
  });
}

export function normalizeLease(value: unknown): Lease {
  const raw = asRecord(value);
  return {
    id: nonEmptyText(raw.lease_id),
    grantId: nonEmptyText(raw.grant_id),
    botId: nonEmptyText(raw.bot_id),
    status: asSentText(raw.status),
    isOwnPause: raw.paused_by === 'guest',
    endedBy: oneOf(raw.ended_by, ['owner', 'guest']) ?? null,
    endsAt: parseTime(raw.expires_at),
    listingId: nonEmptyText(raw.listing_id),
    authorPage: httpUrlOrNull(raw.external_url),
    templateId: nonEmptyText(raw.public_template_id),
    hasFirstResult: Boolean(raw.first_task_completed_at),
    limit: readLimit(raw),
    share: normalizeShare(raw),
  };
}
