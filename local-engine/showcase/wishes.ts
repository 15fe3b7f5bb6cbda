import { Refusal } from '../base/http/refusal';
import { newId } from '../base/ids';
import { phrase } from '../base/words/language';
import { type Workspace, workspaceOf } from '../context';
import { findBot } from '../homes/bots/bots';
import { markSeen } from '../homes/threads/inboxRows';
import { letBotSay } from '../homes/threads/letBotSay';
import { listRequests } from '../sharing/accessRequests';
import { tellOwner } from '../sharing/askOwner';
import { giveForGood, lend } from './lend';
import { type Listing, readListing, SHOWCASE } from './listings';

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

/** Asks the owner of a bot for it. The engine's own come at once: then it gives the id of the bot. */
export function wishFor(w: Workspace, listing: Listing, message: string): string | undefined {
  if (listing.ownerId === w.accountId) {
    throw new Refusal(
      409,
      'ERR_OWN_INVITE',
      'This bot is your own: it stands in your list already.',
    );
  }
  if (listing.ownerId === SHOWCASE) return giveForGood(w, listing);
  w.db.transaction(() => {
    const sql =
      "DELETE FROM listingRequests WHERE listingId = ? AND accountId = ? AND status = 'pending'";
    // Who asks again means the same.
    if (w.db.run(sql, listing.id, w.accountId) === 0) {
      const text =
        '**{guest}** asks for me. Your answer: [Codes & access](tolva://access), “Requests”.';
      tellOwner(workspaceOf(w, listing.ownerId), listing.botId, w.accountId, text);
    }
    w.db.run(
      `INSERT INTO listingRequests (id, listingId, accountId, status, createdAt, message)
        VALUES (?, ?, ?, 'pending', ?, ?)`,
      ...[newId(), listing.id, w.accountId, w.clock.now(), message],
    );
  });
  return undefined;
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
    const listing = wish && readListing(w, wish.listingId);
    if (listing?.ownerId !== w.accountId) return false;
    if (wish?.status !== 'pending') return true;
    if (days !== null) {
      const guest = workspaceOf(w, wish.accountId);
      const { id: botId, threadId } = findBot(guest, lend(guest, listing, 'request', days).botId);
      const text = 'You asked for me, and here I am for {days} days. What shall we begin with?';
      letBotSay(guest, botId, threadId, phrase(guest, text, { days }));
    }
    const status = days === null ? 'declined' : 'approved';
    w.db.run('UPDATE listingRequests SET status = ? WHERE id = ?', status, id);
    return true;
  });
}

/** Once nobody waits for an answer any more, the news of what guests wish is over. */
export function endNewsOfWishes(w: Workspace): void {
  const isWaiting =
    listWishes(w, 'creator', 'pending').length + listRequests(w, 'creator', 'pending').length > 0;
  const sql = "SELECT id FROM threads WHERE accountId = ? AND record ->> '$.forGuests'";
  const threads = isWaiting ? [] : w.db.all<{ id: string }>(sql, w.accountId);
  for (const { id } of threads) markSeen(w, id);
}
