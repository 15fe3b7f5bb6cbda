import { isDeepStrictEqual } from 'node:util';
import { type Workspace, workspaceOf } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import { allowForGood, findLastingYes, findLentGrant } from '../../sharing/grants';
import { isLoanActive } from '../../sharing/loan';
import type { GuestRequest } from '../../sharing/ownerRequest';
import type { CardRecord } from '../../wire';
import { addAnswerDeed } from '../../workspaces/threads/deeds';
import { changeMessage, requireMessage } from '../../workspaces/threads/messages';
import { enqueue } from '../../workspaces/threads/queue';
import {
  alreadyDecided,
  closeRequest,
  findRequest,
  type UserRequest,
} from '../../workspaces/threads/userRequests';
import { startNextQueued } from '../turn/receiveMessage';
import { listPendingCards } from './approvalScope';

/** Whether a lent bot could still use the answer that it waits for. */
export const canUseAnswer = (guest: Workspace, { botId, state }: UserRequest): boolean =>
  state === 'open' && isLoanActive(guest, botId) && !isBlocked(guest, guest.accountId);

/** Returns the request of a guest about which a card asks the owner, unless it has ended. */
function findGuestRequest(owner: Workspace, { guestWish }: CardRecord) {
  const { grantId, threadId, wishId } = guestWish as GuestRequest;
  const grant = findLentGrant(owner, grantId);
  const w = workspaceOf(owner, grant?.guestId ?? '');
  const request = findRequest(w, threadId, wishId);
  // The card may come from an edited backup. Its owner decides only about the bot that they lend.
  const isOwn = request !== undefined && request.botId === grant?.botId;
  return isOwn && canUseAnswer(w, request) ? { w, request } : null;
}

export function requireGuestRequest(owner: Workspace, card: CardRecord) {
  const found = findGuestRequest(owner, card);
  if (!found) throw alreadyDecided();
  return found;
}

/**
 * Returns the other open cards that ask an owner to allow the same guest the same for good, because the
 * guest's bot has asked in several chats.
 */
export function listSameQuestions(owner: Workspace, request: UserRequest): UserRequest[] {
  const findAsked = (card: CardRecord) => {
    const lastingYes = card.guestWish && findLastingYes(card);
    return lastingYes && findGuestRequest(owner, card)
      ? [(card.guestWish as GuestRequest).grantId, lastingYes]
      : null;
  };
  const { card } = requireMessage(owner, request.threadId, request.messageId);
  const asked = card && findAsked(card);
  if (!asked) return [];
  return listPendingCards(owner, request, (one) => isDeepStrictEqual(findAsked(one), asked)).filter(
    ({ id }) => id !== request.id,
  );
}

/** Passes the owner's decision to the guest's conversation, where the lent bot continues. */
export function answerGuest(owner: Workspace, card: CardRecord): void {
  const { answered, denyReason } = card;
  const { w: guest, request } = requireGuestRequest(owner, card);
  const lastingYes = findLastingYes(card);
  if (answered === 'Allow' && lastingYes)
    allowForGood(owner, (card.guestWish as GuestRequest).grantId, lastingYes);
  const { id: wishId, threadId } = request;
  // Stored in English and translated when a page reads it.
  const answeredText = answered === 'Allow' ? 'The owner said yes' : 'The owner said no';
  const answer = changeMessage(guest, threadId, request.messageId, ({ ownerAsked }) => ({
    card: ownerAsked && {
      ...ownerAsked.card,
      requestId: wishId,
      answered,
      answeredText,
      denyReason,
    },
  }));
  closeRequest(guest, request);
  addAnswerDeed(guest, threadId, answer);
  enqueue(guest, { botId: request.botId, threadId, requestId: wishId, text: '' });
  guest.db.afterCommit(() => startNextQueued(guest, threadId));
}
