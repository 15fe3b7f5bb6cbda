/*
 * Carries a guest's request for a listed bot from the asking to the owner's answer. A request is a
 * row in listingRequests that starts as pending and becomes approved or declined, while tellOwner
 * gets the same id for the owner's notice. That shared id is what lets endNewsOfWishes compare the
 * open notices with the rows still pending, and close the rest. Listings of the engine itself skip
 * the table: the bot is given at once.
 */
import { readField } from '../base/database/readField';
import { Refusal } from '../base/http/refusal';
import { newId } from '../base/ids';
import { phrase } from '../base/words/language';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { findBot, publishBot } from '../homes/bots/bots';
import { IS_ANSWER, tellOfInbox } from '../homes/threads/inboxRows';
import { letBotSay } from '../homes/threads/letBotSay';
import { closeRequest, openWishes } from '../homes/threads/requests';
import { listRequests, MORE_ASKED } from '../sharing/accessRequests';
import { tellOwner } from '../sharing/askOwner';
import { giveForGood, lend } from './lend';
import { type Listing, readListing, SHOWCASE } from './listings';

interface WishRow {
  id: string;
  listingId: string;
  accountId: string;
  /**
   * The only way out of 'pending' here is answerWish, which leaves a row alone once it is approved
   * or declined.
   */
  status: 'pending' | 'approved' | 'declined';
  createdAt: number;
  message: string;
  email: string | null;
  botId: string;
}

const BOT_ASKED =
  '**{guest}** asks for me. Your answer: [Codes & access](tolva://access), “Requests”.';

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
    const now = w.clock.now();
    // Who asks again means the same.
    const again = `UPDATE listingRequests SET createdAt = ?, message = ?
      WHERE listingId = ? AND accountId = ? AND status = 'pending'`;
    // A changed row means that a pending request was there, so this leaves the transaction without
    // a second row or a second notice to the owner. An answered request doesn't match, so asking
    // after a decline makes a new row.
    if (w.db.run(again, now, message, listing.id, w.accountId) > 0) return;
    const id = newId();
    w.db.run(
      `INSERT INTO listingRequests (id, listingId, accountId, status, createdAt, message)
        VALUES (?, ?, ?, 'pending', ?, ?)`,
      ...[id, listing.id, w.accountId, now, message],
    );
    const { ownerId, botId } = listing;
    tellOwner(workspaceOf(w, ownerId), { id, botId, guestId: w.accountId }, BOT_ASKED);
  });
  return undefined;
}

/**
 * Both sides share one query, and `mine` picks the column that must equal the calling account. The
 * inner joins drop a request whose listing, bot or account row is gone, so endNewsOfWishes no
 * longer counts it as waiting.
 */
export function listWishes(w: Workspace, side: 'creator' | 'requester', status: string) {
  const mine = side === 'creator' ? 'ownerId' : 'listingRequests.accountId';
  const rows = w.db.all<WishRow & { name: string }>(
    `SELECT listingRequests.*, email, ${readField('bots.record', '$.name')} AS name FROM listingRequests
      JOIN listings ON listings.id = listingId JOIN bots ON bots.id = botId
      JOIN accounts ON accounts.id = listingRequests.accountId
      WHERE ${mine} = ? AND status = ? ORDER BY listingRequests.createdAt DESC`,
    w.accountId,
    status,
  );
  // Spreading a null or empty email adds nothing, so the key is then absent.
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
    // An unknown id leaves `listing` undefined, so it gives the same false as a listing of
    // somebody else.
    if (listing?.ownerId !== w.accountId) return false;
    // A repeated answer counts as success but changes nothing: a second yes neither lends again
    // nor sends another greeting.
    if (wish?.status !== 'pending') return true;
    // Only null declines. With 7, the guest gets the bot for 7 days, the greeting names 7 days and
    // the row becomes approved.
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

/** Takes out of the owner's inbox whoever waits for no answer any more. */
export function endNewsOfWishes(w: Workspace): void {
  // Both kinds of request are needed here: with listWishes alone, the open notices of access
  // requests would count as finished and be closed.
  const waiting = [
    ...listWishes(w, 'creator', 'pending'),
    ...listRequests(w, 'creator', 'pending'),
  ];
  const ids = new Set(waiting.map(({ request_id }) => request_id));
  w.db.transaction(() => {
    // With a and b still pending and notices open for a and c, only c is closed.
    for (const wish of openWishes(w).filter(({ id }) => !ids.has(id))) {
      closeRequest(w, wish);
      tellOfInbox(w);
      publishBot(w, wish.botId, wish.threadId);
    }
  });
}

interface ForgottenRow {
  id: string;
  ownerId: string;
  botId: string;
  guestId: string;
  isForBot: number;
}

/** Earlier versions told the owner once of somebody who asks. From now on it stands in the inbox too, for
 * as long as it waits. */
export function tellOfForgottenWishes(engine: Engine): void {
  // Ids already in `requests` are left out, so a request with an entry there isn't told again.
  // Revoked grants and invites are left out too, as is a request whose bot is gone.
  const forgotten = engine.db.all<ForgottenRow>(
    `SELECT asked.* FROM (
      SELECT listingRequests.id, ownerId, botId, accountId AS guestId, 1 AS isForBot
        FROM listingRequests JOIN listings ON listings.id = listingId
        WHERE listingRequests.status = 'pending'
      UNION ALL
      SELECT accessRequests.id, ownerId, botInvites.botId, guestId, 0
        FROM accessRequests JOIN grants ON grants.id = grantId JOIN botInvites ON botInvites.id = inviteId
        WHERE accessRequests.status = 'pending'
          AND grants.status != 'revoked' AND botInvites.status != 'revoked'
    ) asked JOIN bots ON bots.id = asked.botId WHERE asked.id NOT IN (SELECT id FROM requests)`,
  );
  // Older notices are recognised by the link in their text. Only their inbox rows go; the messages
  // stay in the thread.
  const told = `DELETE FROM inbox WHERE botId = ? AND ${IS_ANSWER} AND messageId IN (
    SELECT id FROM messages WHERE record ->> '$.text' LIKE '%(tolva://access)%')`;
  engine.db.transaction(() => {
    for (const { ownerId, isForBot, ...wish } of forgotten) {
      engine.db.run(told, wish.botId);
      tellOwner(workspaceOf(engine, ownerId), wish, isForBot ? BOT_ASKED : MORE_ASKED);
    }
  });
}
