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

/** What somebody lends, as its guest and its owner read it. */
export interface Lease {
  id: string | null;
  grantId: string | null;
  /** The guest's bot. */
  botId: string | null;
  /** The engine's word: `active`, `paused`, `pending_confirm` or `expired_readonly`. */
  status: string;
  /** The guest has paused it, and not the owner. */
  isOwnPause: boolean;
  /** Which side has ended it, if it was not its time. */
  endedBy: 'owner' | 'guest' | null;
  /** Null where it was given for good. */
  endsAt: number | null;
  /** Under this name the guest asks the owner for more. */
  listingId: string | null;
  authorPage: string | null;
  templateId: string | null;
  /** Something was achieved with the bot. */
  hasFirstResult: boolean;
  limit: LimitRecord | undefined;
  share: Share;
}

/** A budget in dollars may stand in fields of its own, beside the limit or in its place. */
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
