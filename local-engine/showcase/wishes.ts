import { Refusal } from '../base/http/refusal';
import { newId } from '../base/ids';
import { type Workspace, workspaceOf } from '../context';
import { lend, lendForGood } from './lend';
import { findListing, type Listing, SHOWCASE } from './listings';

interface WishRow {
  id: string;
  listingId: string;
  accountId: string;
  status: 'pending' | 'approved' | 'declined';
  createdAt: number;
  message: string;
  email: string | null;
  botId: string;
}

/** Asks the owner of a bot for it. Of the engine's own nobody has to be asked. */
export function wishFor(w: Workspace, listing: Listing, message: string): void {
  if (listing.ownerId === w.accountId) {
    throw new Refusal(
      409,
      'ERR_OWN_INVITE',
      'This bot is your own: it stands in your list already.',
    );
  }
  if (listing.ownerId === SHOWCASE) {
    lendForGood(w, listing);
    return;
  }
  w.db.transaction(() => {
    const sql =
      "DELETE FROM listingRequests WHERE listingId = ? AND accountId = ? AND status = 'pending'";
    // Who asks again means the same.
    w.db.run(sql, listing.id, w.accountId);
    w.db.run(
      `INSERT INTO listingRequests (id, listingId, accountId, status, createdAt, message)
        VALUES (?, ?, ?, 'pending', ?, ?)`,
      ...[newId(), listing.id, w.accountId, w.clock.now(), message],
    );
  });
}

export function listWishes(w: Workspace, side: 'creator' | 'requester', status: string) {
  const mine = side === 'creator' ? 'ownerId' : 'listingRequests.accountId';
  const rows = w.db.all<WishRow & { name: string }>(
    `SELECT listingRequests.*, email, bots.record ->> '$.name' AS name FROM listingRequests
      JOIN listings ON listings.id = listingId JOIN bots ON bots.id = botId
      JOIN accounts ON accounts.id = listingRequests.accountId
      WHERE ${mine} = ? AND status = ? ORDER BY listingRequests.createdAt DESC`,
    w.accountId,
    status,
  );
  return rows.map(({ id, createdAt, message, email, name }) => ({
    request_id: id,
    listing_title: name,
    ...(email && { requester_email: email }),
    created_at: createdAt,
    message,
  }));
}

/** Answers a wish once, and tells whether it was one. With the yes the bot stands in the list of who has
 * asked, for that many days. */
export function answerWish(w: Workspace, id: string, days: number | null): boolean {
  return w.db.transaction(() => {
    const sql = 'SELECT * FROM listingRequests WHERE id = ?';
    const wish = w.db.first<WishRow>(sql, id);
    const listing = wish && findListing(w, wish.listingId);
    if (listing?.ownerId !== w.accountId) return false;
    if (wish?.status !== 'pending') return true;
    if (days !== null) lend(workspaceOf(w, wish.accountId), listing, 'request', days);
    const status = days === null ? 'declined' : 'approved';
    w.db.run('UPDATE listingRequests SET status = ? WHERE id = ?', status, id);
    return true;
  });
}
