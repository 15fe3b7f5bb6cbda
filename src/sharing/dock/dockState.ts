import type { Lease } from '../../engine/records/lease';
import type { LimitRecord } from '../../engine/records/limit';
import { limitFraction, mergeLimits, parseQuotaProtected, retryAfterParts } from '../limits';
import { limitRemaining } from '../limitTexts';

/** What to show above the text field of a shared bot. */
export type DockState =
  /** The loan has ended. */
  | { kind: 'readonly'; authorPage: string | null }
  /** The owner's subscription has reached the part that the owner keeps for personal use. */
  | {
      kind: 'protected';
      stopPct: number | undefined;
      retry: { hours: number; mins: number } | null;
    }
  | { kind: 'out'; unit: LimitRecord['unit'] }
  | {
      kind: 'hints';
      /** "refused" if the engine has rejected a message because of the pause. */
      paused: 'no' | 'yes' | 'refused';
      /** The guest has paused the bot, not the owner. */
      isOwnPause: boolean;
      /**
       * True after the bot has completed the guest's first task. The guest is then offered to
       * create an own bot.
       */
      hasFirstResult: boolean;
      low: { unit: LimitRecord['unit']; left: string | null; percent: number } | null;
    };

const includesCode = (error: string | null, ...codes: string[]) =>
  codes.some((code) => error?.includes(code));

/**
 * Whether the error means that the bot is shared by another person. This also finds shared bots
 * that this device does not know yet.
 */
export const isSharingError = (error: string | null): boolean =>
  includesCode(
    error,
    'ERR_CAP_EXCEEDED',
    'ERR_GRANT_PAUSED',
    'ERR_SPONSOR_QUOTA_EXCEEDED',
    'ERR_SPONSOR_QUOTA_PROTECTED',
    'ERR_LEASE_EXPIRED_READONLY',
  );

/** Returns the most important state if several apply. */
export function getDockState(
  error: string | null,
  lease: Lease,
  stored: LimitRecord | undefined,
  isOnOwnModel = false,
): DockState {
  if (includesCode(error, 'ERR_LEASE_EXPIRED_READONLY') || lease.status === 'expired_readonly') {
    return { kind: 'readonly', authorPage: lease.authorPage };
  }
  const quota = parseQuotaProtected(error);
  // The sponsor's quota does not matter while the guest uses an own model.
  if (quota && !isOnOwnModel) {
    const retry = retryAfterParts(quota.retryAfterSec);
    return { kind: 'protected', stopPct: quota.stopPct, retry };
  }
  const limit = mergeLimits(stored, lease.limit);
  const unit = limit?.unit ?? 'usd';
  const percent = 100 * (limitFraction(limit) ?? 0);
  const isRefused = includesCode(error, 'ERR_CAP_EXCEEDED', 'ERR_SPONSOR_QUOTA_EXCEEDED');
  if (!isOnOwnModel && (isRefused || percent >= 100)) return { kind: 'out', unit };
  const isPaused = includesCode(error, 'ERR_GRANT_PAUSED');
  return {
    kind: 'hints',
    paused: isPaused ? 'refused' : lease.status === 'paused' ? 'yes' : 'no',
    isOwnPause: lease.isOwnPause,
    hasFirstResult: lease.hasFirstResult,
    low:
      limit && percent >= 80 && !isOnOwnModel
        ? { unit, left: limitRemaining(limit), percent }
        : null,
  };
}

/** Whether the bot can only continue after the owner has done something. */
export const isWaitingForOwner = (state: DockState): boolean =>
  state.kind === 'hints' ? state.paused !== 'no' && !state.isOwnPause : state.kind !== 'readonly';
