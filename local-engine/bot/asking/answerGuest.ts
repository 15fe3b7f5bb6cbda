import { type Workspace, workspaceOf } from '../../context';
import { readBranch } from '../../homes/threads/history';
import { changeMessage } from '../../homes/threads/messages';
import { enqueue } from '../../homes/threads/queue';
import { findRequest } from '../../homes/threads/requests';
import type { GuestWish } from '../../sharing/askOwner';
import { lookUpLent } from '../../sharing/grants';
import type { CardRecord } from '../../wire';
import { startNext } from '../turn/conversation';

/** Brings the answer of the owner to the guest, whose bot acts on it. */
export function answerGuest(owner: Workspace, { answered, denyReason, ...card }: CardRecord): void {
  const { grantId, threadId, wishId } = card.guestWish as GuestWish;
  const grant = lookUpLent(owner, grantId);
  if (!grant) return;
  const { guestId, botId } = grant;
  const guest = workspaceOf(owner, guestId);
  const request = findRequest(guest, threadId, wishId);
  // The guest may have deleted the conversation, or taken another way in it.
  const isWaiting =
    request && readBranch(guest, threadId).some(({ id }) => id === request.messageId);
  if (!isWaiting) return;
  // The page is told it in its own language.
  const answeredText = answered === 'Allow' ? 'The owner said yes' : 'The owner said no';
  changeMessage(guest, threadId, request.messageId, ({ ownerAsked }) => ({
    card: ownerAsked && {
      ...ownerAsked.card,
      requestId: wishId,
      answered,
      answeredText,
      denyReason,
    },
  }));
  enqueue(guest, { botId, threadId, requestId: wishId, text: '' });
  guest.db.afterCommit(() => startNext(guest, threadId));
}
