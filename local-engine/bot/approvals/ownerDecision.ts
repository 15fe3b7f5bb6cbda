import { type Workspace, workspaceOf } from '../../context';
import { findLentGrant } from '../../sharing/grants';
import type { GuestRequest } from '../../sharing/ownerRequest';
import type { CardRecord } from '../../wire';
import { changeMessage } from '../../workspaces/threads/messages';
import { enqueue } from '../../workspaces/threads/queue';
import { readBranch } from '../../workspaces/threads/threadContext';
import { findRequest } from '../../workspaces/threads/userRequests';
import { startNextQueued } from '../turn/receiveMessage';

/** Passes the owner's decision to the guest's conversation, where the lent bot continues. */
export function answerGuest(owner: Workspace, { answered, denyReason, ...card }: CardRecord): void {
  const { grantId, threadId, wishId } = card.guestWish as GuestRequest;
  const grant = findLentGrant(owner, grantId);
  if (!grant) return;
  const { guestId, botId } = grant;
  const guest = workspaceOf(owner, guestId);
  const request = findRequest(guest, threadId, wishId);
  // The guest may have deleted the conversation or switched to another branch.
  const isWaiting =
    request && readBranch(guest, threadId).some(({ id }) => id === request.messageId);
  if (!isWaiting) return;
  // Stored in English and translated when a page reads it.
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
  guest.db.afterCommit(() => startNextQueued(guest, threadId));
}
