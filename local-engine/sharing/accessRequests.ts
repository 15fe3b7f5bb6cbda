import { newId } from '../base/ids';
import type { Workspace } from '../context';
import { findGrant } from './grants';
import { extend, renewBudget } from './manage';
import { SharingRefusal } from './refusals';

interface RequestRow {
  id: string;
  grantId: string;
  status: 'pending' | 'approved' | 'declined';
  createdAt: number;
  message: string;
  email: string | null;
  name: string;
}

/** A guest asks the owner for more time or a larger budget. */
export function askForAccess(w: Workspace, grantId: string, message: string): void {
  const { grant, side } = findGrant(w, grantId);
  if (side !== 'guest') throw new SharingRefusal('ERR_GRANT_NOT_FOUND');
  w.db.transaction(() => {
    // Who asks again means the same.
    w.db.run("DELETE FROM accessRequests WHERE grantId = ? AND status = 'pending'", grant.id);
    w.db.run(
      "INSERT INTO accessRequests (id, grantId, status, createdAt, message) VALUES (?, ?, 'pending', ?, ?)",
      newId(),
      grant.id,
      w.clock.now(),
      message,
    );
  });
}

export function listRequests(w: Workspace, side: 'creator' | 'requester', status: string) {
  const mine = side === 'creator' ? 'ownerId' : 'guestId';
  const rows = w.db.all<RequestRow>(
    `SELECT accessRequests.*, email, botInvites.record ->> '$.name' AS name FROM accessRequests
      JOIN grants ON grants.id = grantId JOIN botInvites ON botInvites.id = inviteId
      JOIN accounts ON accounts.id = guestId
      WHERE ${mine} = ? AND accessRequests.status = ? ORDER BY accessRequests.createdAt DESC`,
    w.accountId,
    status,
  );
  return rows.map(({ id, grantId, createdAt, message, email, name }) => ({
    request_id: id,
    grant_id: grantId,
    listing_title: name,
    ...(email && { requester_email: email }),
    created_at: createdAt,
    message,
  }));
}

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
  });
}
