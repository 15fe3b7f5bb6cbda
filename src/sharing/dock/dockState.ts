import { httpUrlOrNull, isNumber, type RawRecord } from '../../engine/records/coerce';
import {
  type LimitRecord,
  limitFraction,
  mergeLimits,
  normalizeLimit,
  parseQuotaProtected,
  retryAfterParts,
} from '../limits';
import { limitRemaining, limitUsdText } from '../limitTexts';

/** What stands above the text field of a bot that somebody has lent. */
export type DockState =
  /** Its time is over. */
  | { kind: 'readonly'; authorPage: string | null }
  /** The author keeps the rest of their own quota. */
  | {
      kind: 'protected';
      stopPct: number | undefined;
      retry: { hours: number; mins: number } | null;
    }
  | { kind: 'out'; unit: LimitRecord['unit'] }
  | {
      kind: 'hints';
      /** Refused: a message was written nevertheless. */
      paused: 'no' | 'yes' | 'refused';
      /** The guest has paused it, and not the owner. */
      isOwnPause: boolean;
      /** Something was achieved: time for a bot of one's own. */
      hasFirstResult: boolean;
      low: { unit: LimitRecord['unit']; left: string | null; percent: number } | null;
    };

const says = (error: string | null, ...codes: string[]) =>
  codes.some((code) => error?.includes(code));

/** Whether a refused message tells of a share, also of one that this device does not know. */
export const isSharingError = (error: string | null): boolean =>
  says(
    error,
    'ERR_CAP_EXCEEDED',
    'ERR_GRANT_PAUSED',
    'ERR_SPONSOR_QUOTA_EXCEEDED',
    'ERR_SPONSOR_QUOTA_PROTECTED',
    'ERR_LEASE_EXPIRED_READONLY',
  );

function usedPercent(lease: RawRecord, limit: LimitRecord | undefined): number {
  const hasOwnCap = isNumber(lease.budget_cap_usd);
  const isKnown = limit?.unit === 'tokens' || (limit?.unitKnown && isNumber(limit.cap));
  if (isKnown && !hasOwnCap) return 100 * (limitFraction(limit) ?? 0);
  return isNumber(lease.budget_pct) ? lease.budget_pct : (limit?.pct ?? 0);
}

function leftText(lease: RawRecord, limit: LimitRecord | undefined): string | null {
  const { budget_cap_usd: cap, budget_used_usd: used } = lease;
  if (!isNumber(cap)) return limit ? limitRemaining(limit) : null;
  return limitUsdText(Math.max(0, cap - (isNumber(used) ? used : 0)));
}

/** The most important thing first. */
export function readDock(
  error: string | null,
  lease: RawRecord,
  stored: LimitRecord | undefined,
  isOnOwnModel = false,
): DockState {
  if (says(error, 'ERR_LEASE_EXPIRED_READONLY') || lease.status === 'expired_readonly') {
    return { kind: 'readonly', authorPage: httpUrlOrNull(lease.external_url) };
  }
  const quota = parseQuotaProtected(error);
  // Who answers on a model of their own needs nothing of the sponsor's.
  if (quota && !isOnOwnModel) {
    const retry = retryAfterParts(quota.retryAfterSec);
    return { kind: 'protected', stopPct: quota.stopPct, retry };
  }
  const limit = mergeLimits(stored, normalizeLimit(lease));
  const unit = limit?.unit ?? 'usd';
  const percent = usedPercent(lease, limit);
  const isRefused = says(error, 'ERR_CAP_EXCEEDED', 'ERR_SPONSOR_QUOTA_EXCEEDED');
  if (!isOnOwnModel && (isRefused || percent >= 100)) return { kind: 'out', unit };
  const isStopped = says(error, 'ERR_GRANT_PAUSED');
  return {
    kind: 'hints',
    paused: isStopped ? 'refused' : lease.status === 'paused' ? 'yes' : 'no',
    isOwnPause: lease.paused_by === 'guest',
    hasFirstResult: Boolean(lease.first_task_completed_at),
    low: percent >= 80 && !isOnOwnModel ? { unit, left: leftText(lease, limit), percent } : null,
  };
}
