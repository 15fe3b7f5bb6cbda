/*
 * Joins stored links to the engine's list by id and decides which links are still active. Each
 * stored link yields one merged copy, marked `missing` when the engine does not list it; active
 * engine links without a stored counterpart are returned by the unlisted filter instead. The
 * inputs are not modified, so the caller has to store the result.
 */
import type { CanvasShareRecord, CanvasShareStatus } from './shareRecords';

type Expiring = Pick<CanvasShareStatus, 'expiresAt'>;

const hasExpired = ({ expiresAt }: Expiring, now: number): boolean =>
  expiresAt !== null && expiresAt <= now;

export const isActiveShare = (share: CanvasShareRecord, now = Date.now()): boolean =>
  !share.revoked && !hasExpired(share, now) && (share.status ?? 'active') === 'active';

function mergeShare(
  share: CanvasShareRecord,
  current: CanvasShareStatus | undefined,
  now: number,
): CanvasShareRecord {
  if (!current) return { ...share, status: 'missing', syncedAt: now };
  // Only `active` gives way to `expired`: a revoked link stays `revoked` after its expiry has
  // passed.
  const isExpired = current.status === 'active' && hasExpired(current, now);
  // Spreading `false` adds nothing, so a stored `revoked` flag survives any other reported status.
  return {
    ...share,
    url: current.url,
    status: isExpired ? 'expired' : current.status,
    syncedAt: now,
    expiresAt: current.expiresAt ?? share.expiresAt,
    hasPin: current.hasPin ?? share.hasPin,
    brandMode: current.brandMode ?? share.brandMode,
    ...(current.status === 'revoked' && {
      revoked: true,
      revokedAt: current.revokedAt ?? share.revokedAt ?? now,
    }),
  };
}

/** Updates the links stored on this device with the engine's current list. */
export function mergeShareLists(
  shares: readonly CanvasShareRecord[],
  current: readonly CanvasShareStatus[],
  now = Date.now(),
): CanvasShareRecord[] {
  // If an id occurs twice, the last entry wins.
  const byId = new Map(current.map((share) => [share.id, share]));
  return shares.map((share) => mergeShare(share, byId.get(share.id), now));
}

/**
 * Returns active links that are not stored on this device, so that the user can revoke them too.
 */
export const findUnlistedShares = (
  current: readonly CanvasShareStatus[],
  listedIds: ReadonlySet<string>,
  now = Date.now(),
): CanvasShareStatus[] =>
  current.filter(
    (share) => share.status === 'active' && !hasExpired(share, now) && !listedIds.has(share.id),
  );
