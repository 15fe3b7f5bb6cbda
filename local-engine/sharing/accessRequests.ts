import { newId } from '../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { tellOwner } from './askOwner';
import { isUsedUp } from './budget';
import { findGrant, isTakenBack } from './grants';
import { readInviteOf } from './invites';
import { extend, renewBudget, renewedCap, tellGuests } from './manage';
import { SharingRefusal } from './refusals';

interface RequestRow {
  id: string;
  grantId: string;
  inviteId: string;
  status: 'pending' | 'approved' | 'declined';
  createdAt: number;
  message: string;
  email: string | null;
  name: string;
}

// What the guest has written stands in the console alone: here the owner's bot would read it.
export const MORE_ASKED =
  '**{guest}** asks for more time or a larger limit. You can answer under [Codes & access](tolva://access), “Requests”.';

/** A guest asks the owner for more time or a larger budget. */
export function askForAccess(w: Workspace, grantId: string, message: string): void {
  const { grant, invite, side } = findGrant(w, grantId);
  if (side !== 'guest') throw new SharingRefusal('ERR_GRANT_NOT_FOUND');
  if (isTakenBack(grant, invite)) throw new SharingRefusal('ERR_GRANT_REVOKED');
  w.db.transaction(() => {
    // Who asks again means the same.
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
    tellOwner(workspaceOf(w, ownerId), { id, botId, guestId: grant.guestId }, MORE_ASKED);
  });
}

export function listRequests(w: Workspace, side: 'creator' | 'requester', status: string) {
  const mine = side === 'creator' ? 'ownerId' : 'guestId';
  const rows = w.db.all<RequestRow>(
    `SELECT accessRequests.*, inviteId, email, botInvites.record ->> '$.name' AS name FROM accessRequests
      JOIN grants ON grants.id = grantId JOIN botInvites ON botInvites.id = inviteId
      JOIN accounts ON accounts.id = guestId
      WHERE ${mine} = ? AND accessRequests.status = ?
        AND grants.status != 'revoked' AND botInvites.status != 'revoked'
      ORDER BY accessRequests.createdAt DESC`,
    w.accountId,
    status,
  );
  return rows.map(({ id, grantId, inviteId, createdAt, message, email, name }) => {
    const cap = side === 'creator' && renewedCap(w, readInviteOf(w, inviteId));
    return {
      request_id: id,
      grant_id: grantId,
      listing_title: name,
      ...(email && { requester_email: email }),
      created_at: createdAt,
      message,
      // What a yes costs beside the time.
      ...(cap && { renews: { cap_unit: cap.unit, cap_amount: cap.amount } }),
    };
  });
}

/** The last request of a guest, if the owner has said no to it. */
export const refusedRequestOf = ({ db }: Pick<Engine, 'db'>, grantId: string): string | undefined =>
  db.first<{ id: string }>(
    `SELECT id FROM accessRequests WHERE grantId = ?1 AND status = 'declined'
      AND rowid = (SELECT MAX(rowid) FROM accessRequests WHERE grantId = ?1)`,
    grantId,
  )?.id;

/** Answers a request once; the same button pressed again changes nothing. With the yes the guest can go
 * on, whatever it was that had run out. */
export function answerRequest(w: Workspace, id: string, days: number | null): void {
  w.db.transaction(() => {
    const sql = 'SELECT grantId, status FROM accessRequests WHERE id = ?';
    const request = w.db.first<Pick<RequestRow, 'grantId' | 'status'>>(sql, id);
    const asked = request && findGrant(w, request.grantId);
    if (asked?.side !== 'owner') throw new SharingRefusal('ERR_GRANT_NOT_FOUND');
    if (request?.status !== 'pending') return;
    if (days !== null) {
      extend(w, asked.grant.id, days);
      renewBudget(w, asked.invite.id);
    }
    const status = days === null ? 'declined' : 'approved';
    w.db.run('UPDATE accessRequests SET status = ? WHERE id = ?', status, id);
    if (days === null) tellGuests(w, [asked.grant]);
  });
}

/** A larger budget is an answer too, for everybody whose time is not over. One that is used up already
 * helps nobody. */
export function settleRequests(w: Workspace, inviteId: string): void {
  if (isUsedUp(w, readInviteOf(w, inviteId))) return;
  w.db.run(
    `UPDATE accessRequests SET status = 'approved' WHERE status != 'approved' AND grantId IN (
      SELECT id FROM grants WHERE inviteId = ? AND (endsAt IS NULL OR endsAt > ?))`,
    inviteId,
    w.clock.now(),
  );
}
