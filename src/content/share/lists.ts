/*
 * Reconciles the links stored on this device with the list that the engine reports. Merging
 * follows the stored list, so its length and order survive, while active links that only the
 * engine knows come out of a separate filter. One expiry test serves the merge, the filter and the
 * active check, so passing the same `now` to them keeps their answers consistent.
 */
import type { CanvasShareRecord, CanvasShareStatus } from './records';

type Expiring = Pick<CanvasShareStatus, 'expiresAt'>;

/**
 * A null expiry never passes, and the bound is inclusive: a link is over at the exact millisecond
 * of `expiresAt`.
 */
const isOver = ({ expiresAt }: Expiring, now: number): boolean =>
  expiresAt !== null && expiresAt <= now;

export const isActiveShare = (share: CanvasShareRecord, now = Date.now()): boolean =>
  !share.revoked && !isOver(share, now) && (share.status ?? 'active') === 'active';

function mergeShare(
  share: CanvasShareRecord,
  known: CanvasShareStatus | undefined,
  now: number,
): CanvasShareRecord {
  if (!known) return { ...share, status: 'missing', syncedAt: now };
  const isExpired = known.status === 'active' && isOver(known, now);
  // `??` keeps the stored value where the engine gives null, but a reported `false` for `hasPin`
  // still replaces a stored `true`.
  return {
    ...share,
    url: known.url,
    status: isExpired ? 'expired' : known.status,
    syncedAt: now,
    expiresAt: known.expiresAt ?? share.expiresAt,
    hasPin: known.hasPin ?? share.hasPin,
    brandMode: known.brandMode ?? share.brandMode,
    ...(known.status === 'revoked' && {
      revoked: true,
      revokedAt: known.revokedAt ?? share.revokedAt ?? now,
    }),
  };
}

/** This device's links with what the engine says of them. */
export function mergeShareLists(
  shares: readonly CanvasShareRecord[],
  known: readonly CanvasShareStatus[],
  now = Date.now(),
): CanvasShareRecord[] {
  const byId = new Map(known.map((share) => [share.id, share]));
  return shares.map((share) => mergeShare(share, byId.get(share.id), now));
}

/** Open links that no list of this device holds: without them nobody could close those pages. */
export const findUnlistedShares = (
  known: readonly CanvasShareStatus[],
  listedIds: ReadonlySet<string>,
  now = Date.now(),
): CanvasShareStatus[] =>
  known.filter(
    (share) => share.status === 'active' && !isOver(share, now) && !listedIds.has(share.id),
  );
