import { newId } from '../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { requireInvite } from './botInvites';
import { type Grant, isRevoked, requireOwnGrant } from './grants';
import { isInviteBudgetUsedUp } from './inviteBudget';
import { extendGrant, notifyGuests, renewBudget, renewedCap } from './manageSharing';
import { notifyOwner } from './ownerRequest';
import { SharingError } from './sharingErrors';
import type { Cap } from './terms';

interface AccessRequestRow {
  id: string;
  grantId: string;
  inviteId: string;
  status: 'pending' | 'approved' | 'declined';
  createdAt: number;
  message: string;
  email: string | null;
  name: string;
}

// The inbox message about a guest's request. It does not contain the guest's own words, because
// the owner's bot could read them. The owner sees them on the page "Codes & access".
export const ACCESS_REQUEST_TEXT =
  '**{guest}** asks for more time or a larger limit. You can answer under [Codes & access](tolva://access), “Requests”.';

export function requestAccess(w: Workspace, grantId: string, message: string): void {
  const { grant, invite, side } = requireOwnGrant(w, grantId);
  if (side !== 'guest') throw new SharingError('ERR_GRANT_NOT_FOUND');
  if (isRevoked(grant, invite)) throw new SharingError('ERR_GRANT_REVOKED');
  w.db.transaction(() => {
    // A repeated request replaces the open one.
    const again =
      "UPDATE accessRequests SET createdAt = ?, message = ? WHERE grantId = ? AND status = 'pending'";
    if (w.db.run(again, w.clock.now(), message, grant.id) > 0) return;
    const id = newId();
    w.db.run(
      "INSERT INTO accessRequests (id, grantId, status, createdAt, message) VALUES (?, ?, 'pending', ?, ?)",
      id,
      grant.id,
      w.clock.now(),
      message,
    );
    const { ownerId, botId } = invite;
    notifyOwner(
      workspaceOf(w, ownerId),
      { id, botId, guestId: grant.guestId },
      ACCESS_REQUEST_TEXT,
    );
  });
}

/** `cap` is the budget that an approval renews. Only the owner sees it. */
export const describeRequest = (
  {
    id,
    name,
    email,
    createdAt,
    message,
  }: Pick<AccessRequestRow, 'id' | 'name' | 'email' | 'createdAt' | 'message'>,
  cap: Cap | false | undefined,
) => ({
  request_id: id,
  listing_title: name,
  ...(email && { requester_email: email }),
  created_at: createdAt,
  message,
  ...(cap && { renews: { cap_unit: cap.unit, cap_amount: cap.amount } }),
});

export function listAccessRequests(w: Workspace, side: 'creator' | 'requester', status: string) {
  const personColumn = side === 'creator' ? 'ownerId' : 'guestId';
  const rows = w.db.all<AccessRequestRow>(
    `SELECT accessRequests.*, inviteId, email, botInvites.record ->> '$.name' AS name FROM accessRequests
      JOIN grants ON grants.id = grantId JOIN botInvites ON botInvites.id = inviteId
      JOIN accounts ON accounts.id = guestId
      WHERE ${personColumn} = ? AND accessRequests.status = ?
        AND grants.status != 'revoked' AND botInvites.status != 'revoked'
      ORDER BY accessRequests.createdAt DESC`,
    w.accountId,
    status,
  );
  return rows.map((row) => {
    const cap = side === 'creator' && renewedCap(w, requireInvite(w, row.inviteId));
    return { ...describeRequest(row, cap), grant_id: row.grantId };
  });
}

export const findDeclinedRequest = (
  { db }: Pick<Engine, 'db'>,
  grantId: string,
): string | undefined =>
  db.first<{ id: string }>(
    `SELECT id FROM accessRequests WHERE grantId = ?1 AND status = 'declined'
      AND rowid = (SELECT MAX(rowid) FROM accessRequests WHERE grantId = ?1)`,
    grantId,
  )?.id;

/**
 * Renews both the time and the budget of a guest, because either of them may have run out. All
 * guests of the invite share the budget.
 */
export function renewAccess(w: Workspace, { id, inviteId }: Grant, days: number): void {
  // First the budget: once there is more time, it may no longer count as used up.
  const isRenewed = renewBudget(w, inviteId);
  extendGrant(w, id, days);
  if (isRenewed) approveAfterTopUp(w, inviteId);
}

/** Answers a request once; repeated calls change nothing. */
export function answerAccessRequest(w: Workspace, id: string, days: number | null): void {
  w.db.transaction(() => {
    const sql = 'SELECT grantId, status FROM accessRequests WHERE id = ?';
    const request = w.db.first<Pick<AccessRequestRow, 'grantId' | 'status'>>(sql, id);
    const access = request && requireOwnGrant(w, request.grantId);
    if (access?.side !== 'owner') throw new SharingError('ERR_GRANT_NOT_FOUND');
    if (request?.status !== 'pending') return;
    if (days !== null) renewAccess(w, access.grant, days);
    const status = days === null ? 'declined' : 'approved';
    w.db.run('UPDATE accessRequests SET status = ? WHERE id = ?', status, id);
    if (days === null) notifyGuests(w, [access.grant]);
  });
}

/**
 * A larger budget also approves the requests of all guests whose time is not over, unless the new
 * budget is used up already.
 */
export function approveAfterTopUp(w: Workspace, inviteId: string): void {
  if (isInviteBudgetUsedUp(w, requireInvite(w, inviteId))) return;
  w.db.run(
    `UPDATE accessRequests SET status = 'approved' WHERE status != 'approved' AND grantId IN (
      SELECT id FROM grants WHERE inviteId = ? AND (endsAt IS NULL OR endsAt > ?))`,
    inviteId,
    w.clock.now(),
  );
}
