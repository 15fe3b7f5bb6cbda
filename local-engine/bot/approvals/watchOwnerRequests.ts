/*
 * Once a second, compares the open owner cards with the open requests of guests and ends whatever
 * no longer has a counterpart. The cards are collected first, then the guest requests are checked
 * against them, and last the cards are checked against the guest requests that survived. Both
 * passes share the set of waiting ids, so their order matters. Cards for rooms have no guest
 * request and stand or fall with their grant alone.
 */
import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { repeat } from '../../base/repeat';
import type { Engine, Workspace } from '../../context';
import { requireInvite } from '../../sharing/botInvites';
import { findLentGrant, getGrantState } from '../../sharing/grants';
import type { GuestRequest } from '../../sharing/ownerRequest';
import type { CardRecord } from '../../wire';
import { guardRow } from '../../workspaces/threads/guardRow';
import { findMessage } from '../../workspaces/threads/messages';
import { closeRequest, type UserRequest } from '../../workspaces/threads/userRequests';
import { finishRun } from '../routineRuns/routineScheduler';
import { withdrawRequest } from './decide';
import { canUseAnswer } from './ownerDecision';

const CHECK_INTERVAL = 1000;

interface OwnerCard {
  owner: Workspace;
  request: UserRequest;
  card: CardRecord;
}

/** Returns the open cards on which owners decide about guests and rooms. */
const listOwnerCards = (engine: Engine): OwnerCard[] =>
  engine.db
    .all<UserRequest & { accountId: string }>(
      `SELECT requests.* FROM requests JOIN threads ON threads.id = threadId
        WHERE state = 'open' AND kind = 'permission'
          AND ${jsonFieldSql('threads.record', '$.forGuests')}`,
    )
    .flatMap(({ accountId, ...request }) => {
      const readCard = (owner: Workspace): OwnerCard[] => {
        const card = findMessage(owner, request.threadId, request.messageId)?.card;
        // The query can't see what a card holds, so other permission cards from these threads drop
        // out here.
        return card?.guestWish || card?.roomWish ? [{ owner, request, card }] : [];
      };
      return guardRow(engine, { accountId }, readCard, (w) => closeRequest(w, request)) ?? [];
    });

const getWishId = ({ guestWish }: CardRecord) => (guestWish as GuestRequest | undefined)?.wishId;

/**
 * A card for a room stays while its grant exists and its state is anything but 'ended'. A missing
 * grant counts as ended.
 */
function isLentToRoom({ owner, card }: OwnerCard): boolean {
  const { grantId } = card.roomWish as { grantId: string };
  const grant = findLentGrant(owner, grantId);
  if (!grant) return false;
  const invite = requireInvite(owner, grant.inviteId);
  return getGrantState(grant, invite, owner.clock.now()) !== 'ended';
}

/** The bot is not started for this: it reads in its next turn that nobody has answered. */
function endWaiting(guest: Workspace, request: UserRequest): void {
  const { threadId } = request;
  guest.db.transaction(() => {
    withdrawRequest(guest, request);
    finishRun(guest, threadId, { state: 'stopped', text: '' });
    // Waits for the commit, so that a rollback does not leave the request open with its wait
    // already cancelled.
    guest.db.afterCommit(() => guest.turns.cancelWait(threadId));
  });
}

/**
 * Withdraws the questions to owners whose answer would change nothing: the loan has ended, or only
 * one of the two sides still has the question, for example after a backup was restored.
 */
function withdrawEndedRequests(engine: Engine): void {
  const cards = listOwnerCards(engine);
  // Room cards add undefined here, which matches no request id.
  const asked = new Set(cards.map(({ card }) => getWishId(card)));
  const waiting = new Set<string | undefined>();
  const guestRequests = engine.db.all<UserRequest & { accountId: string }>(
    "SELECT * FROM requests WHERE state = 'open' AND kind = 'owner'",
  );
  for (const { accountId, ...request } of guestRequests) {
    const check = (guest: Workspace) => {
      // If request r1 is open but no card names it, the guest stops waiting. If a card names r2
      // but no such request is open, r2 never enters the set and the pass below withdraws that
      // card.
      if (asked.has(request.id) && canUseAnswer(guest, request)) waiting.add(request.id);
      else endWaiting(guest, request);
    };
    guardRow(engine, { accountId }, check, (guest) => closeRequest(guest, request));
  }
  for (const one of cards) {
    const check = (owner: Workspace) => {
      const isAsked = one.card.roomWish ? isLentToRoom(one) : waiting.has(getWishId(one.card));
      if (!isAsked) engine.db.transaction(() => withdrawRequest(owner, one.request));
    };
    guardRow(engine, one.owner, check, (owner) => closeRequest(owner, one.request));
  }
}

export const watchOwnerRequests = (engine: Engine): NodeJS.Timeout =>
  repeat(CHECK_INTERVAL, () => withdrawEndedRequests(engine));
