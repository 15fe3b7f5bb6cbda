/*
 * Handles requests for listed bots from the moment a person asks until the owner has answered.
 * `requestListedBot` stores a pending row and notifies the owner, and `answerListingRequest`
 * settles that row once. An approval either renews access that the guest can still use or makes a
 * new loan; `findRenewableGrant` decides this for the list as well as for the answer, so the owner
 * sees beforehand what an approval would renew. The last two functions bring the owner's inbox
 * into line with the requests that are still pending.
 */
import { jsonFieldSql } from '../base/database/jsonFieldSql';
import { ApiError } from '../base/http/apiError';
import { newId } from '../base/ids';
import { translate } from '../base/texts/language';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { findModel, usesPracticeScript } from '../integrations/models/providers';
import {
  ACCESS_REQUEST_TEXT,
  describeRequest,
  listAccessRequests,
  renewAccess,
} from '../sharing/accessRequests';
import { hasNoBudget, requireInvite } from '../sharing/botInvites';
import type { Grant } from '../sharing/grants';
import { SHOWCASE_ACCOUNT } from '../sharing/hostModel';
import { renewedCap } from '../sharing/manageSharing';
import { notifyOwner } from '../sharing/ownerRequest';
import { lentSelectionOf } from '../sharing/redeem';
import { changeBot, publishBot, requireBot } from '../workspaces/bots/bots';
import { guardRow } from '../workspaces/threads/guardRow';
import { IS_ANSWER, publishInbox } from '../workspaces/threads/inboxRows';
import { postBotMessage } from '../workspaces/threads/postBotMessage';
import { closeRequest, listOpenAccessRequests } from '../workspaces/threads/userRequests';
import { findCurrentGrant, giveListedBot, lendListedBot } from './lendListedBot';
import { type Listing, requireListing } from './listings';

/**
 * The list query adds `email` and `botId` to the columns that `requestListedBot` writes.
 * `answerListingRequest` selects from the table alone and therefore takes the bot's id from the
 * listing.
 */
interface ListingRequestRow {
  id: string;
  listingId: string;
  accountId: string;
  status: 'pending' | 'approved' | 'declined';
  createdAt: number;
  message: string;
  email: string | null;
  botId: string;
}

const BOT_REQUEST_TEXT =
  '**{guest}** would like to use me. You can answer under [Codes & access](tolva://access), “Requests”.';

/**
 * Asks the owner of a listed bot for access. A built-in bot is given at once, and its id is
 * returned.
 */
export function requestListedBot(
  w: Workspace,
  listing: Listing,
  message: string,
): string | undefined {
  if (listing.ownerId === w.accountId) {
    throw new ApiError(409, 'ERR_OWN_INVITE', 'This is your own bot: it is already in your list.');
  }
  if (listing.ownerId === SHOWCASE_ACCOUNT) return giveListedBot(w, listing);
  // The row and the notice share a transaction, so that no request is stored without its owner
  // being told.
  w.db.transaction(() => {
    const now = w.clock.now();
    // A repeated request replaces the open one.
    const again = `UPDATE listingRequests SET createdAt = ?, message = ?
      WHERE listingId = ? AND accountId = ? AND status = 'pending'`;
    // `run` gives the number of changed rows. If a request is open, only its time and message
    // change, and the owner gets no second notice. A request that was answered before does not
    // match `pending`, so asking again then adds a new row.
    if (w.db.run(again, now, message, listing.id, w.accountId) > 0) return;
    const id = newId();
    w.db.run(
      `INSERT INTO listingRequests (id, listingId, accountId, status, createdAt, message)
        VALUES (?, ?, ?, 'pending', ?, ?)`,
      ...[id, listing.id, w.accountId, now, message],
    );
    // The notice carries the id of the request, by which `clearAnsweredRequests` and
    // `announceOldRequests` later match inbox requests with rows.
    const { ownerId, botId } = listing;
    notifyOwner(workspaceOf(w, ownerId), { id, botId, guestId: w.accountId }, BOT_REQUEST_TEXT);
  });
  return undefined;
}

/**
 * Returns the access of a person to whom the owner `w` lends the bot already. An approval renews
 * it: the terms of the showcase would replace its own, which may be better.
 */
function findRenewableGrant(w: Workspace, guest: Workspace, botId: string): Grant | undefined {
  // This may be a paused grant, since only ended ones are left out. The checks below exclude it.
  const grant = findCurrentGrant(guest, botId);
  if (!grant) return undefined;
  const invite = requireInvite(guest, grant.inviteId);
  const { lent } = invite.terms;
  // Terms that lend no model count as complete, because nothing of the owner's can be missing.
  // Otherwise the model is looked up in the workspace of the owner, not of the guest.
  const hasModel = !lent || usesPracticeScript(w, lent) || findModel(w, lent) !== undefined;
  // Renewing would neither end a pause nor replace a model that the owner has disconnected, so the
  // person gets new access then.
  const isUsable = invite.status === 'active' && grant.status === 'active' && hasModel;
  // An invitation without a budget is not renewed either, so an approval then leads to a new loan
  // with the budget for requests.
  return isUsable && !hasNoBudget(invite) ? grant : undefined;
}

/**
 * The column is chosen from two constants because SQL cannot bind a column name; the account and
 * the status are bound. The inner joins leave out a request whose listing, bot or account has no
 * row. The newest requests come first.
 */
export function listListingRequests(w: Workspace, side: 'creator' | 'requester', status: string) {
  const personColumn = side === 'creator' ? 'ownerId' : 'listingRequests.accountId';
  const rows = w.db.all<ListingRequestRow & { name: string }>(
    `SELECT listingRequests.*, email, listings.botId, ${jsonFieldSql('bots.record', '$.name')} AS name FROM listingRequests
      JOIN listings ON listings.id = listingId JOIN bots ON bots.id = botId
      JOIN accounts ON accounts.id = listingRequests.accountId
      WHERE ${personColumn} = ? AND status = ? ORDER BY listingRequests.createdAt DESC`,
    w.accountId,
    status,
  );
  return rows.map((row) => {
    const guest = workspaceOf(w, row.accountId);
    // A renewal is worked out only for the creator, because the lookup needs `w` to be the owner's
    // workspace. Without one, `describeRequest` gets false or undefined instead of a cap.
    const current = side === 'creator' && findRenewableGrant(w, guest, row.botId);
    return describeRequest(row, current && renewedCap(w, requireInvite(w, current.inviteId)));
  });
}

/**
 * Answers a request for a listed bot, once. `days` is how long the person may use the bot; null
 * declines the request. Returns false if the id belongs to no request for one of this person's
 * bots.
 */
export function answerListingRequest(w: Workspace, id: string, days: number | null): boolean {
  // The check for `pending`, the loan and the new status belong to one transaction: a failure
  // halfway leaves the request open, without a loan that nobody has recorded as approved.
  return w.db.transaction(() => {
    const sql = 'SELECT * FROM listingRequests WHERE id = ?';
    const request = w.db.first<ListingRequestRow>(sql, id);
    // `requireListing` also finds withdrawn listings, so open requests can still be answered after
    // a withdrawal. For an unknown request `listing` stays undefined, and the next line returns
    // false just as it does for another owner's request.
    const listing = request && requireListing(w, request.listingId);
    if (listing?.ownerId !== w.accountId) return false;
    // A repeated answer counts as handled but changes nothing: approving twice lends one bot, and
    // declining after an approval does not take it back.
    if (request?.status !== 'pending') return true;
    if (days !== null) {
      const guest = workspaceOf(w, request.accountId);
      const current = findRenewableGrant(w, guest, listing.botId);
      const { botId } = current ?? lendListedBot(guest, listing, 'request', days);
      if (current) {
        renewAccess(w, current, days);
        // The guest may have hidden the bot or moved it to another model in the meantime. Both are
        // reset, so that their next message uses the renewed access.
        const modelSelection = lentSelectionOf(current, requireInvite(w, current.inviteId));
        changeBot(guest, botId, { hidden: false, modelSelection });
      }
      const { threadId } = requireBot(guest, botId);
      // Only the text for a new loan names the days. A renewal adds them to the time that is left,
      // so with 60 days left, “for 30 days” would be wrong.
      const text = current
        ? 'You asked for me, and here I am. Where shall we start?'
        : 'You asked for me, and here I am for {days} days. Where shall we start?';
      postBotMessage(guest, botId, threadId, translate(guest, text, { days }));
    }
    const status = days === null ? 'declined' : 'approved';
    w.db.run('UPDATE listingRequests SET status = ? WHERE id = ?', status, id);
    return true;
  });
}

/**
 * Closes the requests in the owner's inbox that are no longer pending, whether they were approved
 * or declined. Both kinds of request must be in `waiting`; without one of them, its inbox requests
 * would be closed while the owner still has to answer.
 */
export function clearAnsweredRequests(w: Workspace): void {
  const waiting = [
    ...listListingRequests(w, 'creator', 'pending'),
    ...listAccessRequests(w, 'creator', 'pending'),
  ];
  const ids = new Set(waiting.map(({ request_id }) => request_id));
  w.db.transaction(() => {
    for (const request of listOpenAccessRequests(w).filter(({ id }) => !ids.has(id))) {
      closeRequest(w, request);
      publishInbox(w);
      publishBot(w, request.botId, request.threadId);
    }
  });
}

/**
 * `isForBot` is 1 for a request for a listed bot and 0 for a request about a grant that exists
 * already. It decides which text the owner gets.
 */
interface UnannouncedRow {
  id: string;
  ownerId: string;
  botId: string;
  guestId: string;
  isForBot: number;
}

/**
 * Earlier versions announced a request only once. This adds an inbox row for each of them that is
 * still open.
 */
export function announceOldRequests(engine: Engine): void {
  // A pending request counts as unannounced while `requests` has no row with its id, so a later
  // run passes over those that have one. Requests about revoked grants or invitations are left
  // out, as are those whose bot has no row any more.
  const unannounced = engine.db.all<UnannouncedRow>(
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
  // Removes the earlier announcement, which would otherwise stand in the inbox beside the new one.
  // The condition on the link keeps the bot's other answers.
  const deleteOldRows = `DELETE FROM inbox WHERE botId = ? AND ${IS_ANSWER} AND messageId IN (
    SELECT id FROM messages WHERE accountId = ? AND record ->> '$.text' LIKE '%(tolva://access)%')`;
  for (const { ownerId, isForBot, ...request } of unannounced) {
    const announce = (owner: Workspace) => {
      owner.db.run(deleteOldRows, request.botId, ownerId);
      notifyOwner(owner, request, isForBot ? BOT_REQUEST_TEXT : ACCESS_REQUEST_TEXT);
    };
    // Every request gets a transaction of its own, so the old row disappears only together with
    // the arrival of the new one.
    const row = { accountId: ownerId };
    guardRow(engine, row, (owner) => owner.db.transaction(() => announce(owner)));
  }
}
