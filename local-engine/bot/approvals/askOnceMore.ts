import { SECRET_MASK } from '../../../src/engine/maskUrlSecrets';
import { ApiError } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { formatCard, type TextLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import type { CardRecord } from '../../wire';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { findSameDeed } from '../../workspaces/threads/deeds';
import { changeMessage, requireMessage } from '../../workspaces/threads/messages';
import { changeRequestId, type UserRequest } from '../../workspaces/threads/userRequests';
import { describeRepeat } from '../turn/doneBefore';
import { requireGuestRequest } from './ownerDecision';

/** Puts a note above what a card says, in place of an earlier one. */
export function addCardNote<Card extends CardRecord>(w: Workspace, card: Card, note: TextLine) {
  const { title, subtitle = '' } = card;
  const words = { ...(card.words ?? { head: title, lines: [subtitle] }), note };
  return { ...card, ...formatCard(w, words), words };
}

/** A guest may know a password of the owner, and choose one that is code. */
function requireReadable({ hidesText, lastingYes }: CardRecord): void {
  if (lastingYes || !hidesText) return;
  const problem = `One of your passwords stands in this text, so “${SECRET_MASK}” hides what you would allow. Say no.`;
  throw new ApiError(422, 'hidden_text', problem);
}

/**
 * A yes covers what its card could say. If the same has been done since the question was written,
 * the card says so and asks again, and nothing runs. Its new id keeps a second press, and a device
 * that still shows the old text, from answering it. Returns whether the card has asked again.
 */
export function askOnceMore(w: Workspace, request: UserRequest): boolean {
  const { botId, threadId, messageId } = request;
  const { card } = requireMessage(w, threadId, messageId);
  // An owner must not read what the guest's chats are called.
  const guest = card?.guestWish ? requireGuestRequest(w, card) : undefined;
  if (guest && card) requireReadable(card);
  const { w: asker, request: asked } = guest ?? { w, request };
  const question = requireMessage(asker, asked.threadId, asked.messageId);
  const deed = findSameDeed(asker, asked.threadId, question, question.knownDeed);
  if (!deed) return false;
  const note = describeRepeat(asker, deed, guest ? undefined : threadId);
  const requestId = newId();
  const knownDeed = deed.id;
  w.db.transaction(() => {
    if (guest) {
      // Everybody in a room reads what its owner is asked.
      changeMessage(asker, asked.threadId, asked.messageId, ({ ownerAsked: own }) => ({
        knownDeed,
        ownerAsked: own && { ...own, card: addCardNote(asker, own.card, note) },
      }));
    }
    changeMessage(w, threadId, messageId, () => ({
      knownDeed,
      card: card && { ...addCardNote(w, card, note), requestId },
    }));
    changeRequestId(w, messageId, requestId);
    const log = { requestId, tool: card?.tool ?? 'tool', botId, threadId };
    logDecision(w, { ...log, decision: 'card-shown', source: 'card' });
  });
  return true;
}
