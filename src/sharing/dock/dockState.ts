import type { Lease } from '../../engine/records/lease';
import type { LimitRecord } from '../../engine/records/limit';
import { limitFraction, mergeLimits, parseQuotaProtected, retryAfterParts } from '../limits';
import { limitRemaining } from '../limitTexts';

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

/** The most important thing first. */
export function readDock(
  error: string | null,
  lease: Lease,
  stored: LimitRecord | undefined,
  isOnOwnModel = false,
): DockState {
  if (says(error, 'ERR_LEASE_EXPIRED_READONLY') || lease.status === 'expired_readonly') {
    return { kind: 'readonly', authorPage: lease.authorPage };
  }
  const quota = parseQuotaProtected(error);
  // Who answers on a model of their own needs nothing of the sponsor's.
  if (quota && !isOnOwnModel) {
    const retry = retryAfterParts(quota.retryAfterSec);
    return { kind: 'protected', stopPct: quota.stopPct, retry };
  }
  const limit = mergeLimits(stored, lease.limit);
  const unit = limit?.unit ?? 'usd';
  const percent = 100 * (limitFraction(limit) ?? 0);
  const isRefused = says(error, 'ERR_CAP_EXCEEDED', 'ERR_SPONSOR_QUOTA_EXCEEDED');
  if (!isOnOwnModel && (isRefused || percent >= 100)) return { kind: 'out', unit };
  const isStopped = says(error, 'ERR_GRANT_PAUSED');
  return {
    kind: 'hints',
    paused: isStopped ? 'refused' : lease.status === 'paused' ? 'yes' : 'no',
    isOwnPause: lease.isOwnPause,
    hasFirstResult: lease.hasFirstResult,
    low:
      limit && percent >= 80 && !isOnOwnModel
        ? { unit, left: limitRemaining(limit), percent }
        : null,
  };
}

/** Whether the guest waits for the owner. */
export const isStopped = (state: DockState): boolean =>
  state.kind === 'hints' ? state.paused !== 'no' && !state.isOwnPause : state.kind !== 'readonly';
