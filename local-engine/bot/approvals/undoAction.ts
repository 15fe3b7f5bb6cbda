/*
 * Takes back a change that was applied without asking, found by the request id of its card. Tables
 * are restored first, then the card, the deeds and the log are updated in one transaction. Calls
 * that overlap share one promise, and later calls end early at the `undone` mark on the card.
 */
import { ApiError } from '../../base/http/apiError';
import { createCardText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import type { CardRecord } from '../../wire';
import { type DataUndo, restoreData } from '../../workspaces/data/botData';
import { revertCardChange } from '../../workspaces/threads/cardChanges';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { addUndoneDeeds } from '../../workspaces/threads/deeds';
import { changeMessage, requireMessage } from '../../workspaces/threads/messages';
import { findRequest, type UserRequest } from '../../workspaces/threads/userRequests';

async function revertAction(w: Workspace, request: UserRequest, card: CardRecord): Promise<void> {
  const { id: requestId, botId, threadId, messageId } = request;
  // Stays outside the transaction, whose callback is synchronous and cannot await. If it throws,
  // the card is not marked as undone and the user can try again.
  if (card.dataRequest) await restoreData(w, botId, card.dataRequest as DataUndo);
  w.db.transaction(() => {
    const head = card.words?.head ?? card.title;
    const cardText = createCardText(w, head, revertCardChange(w, card));
    const undone = { undone: true, undoneAt: w.clock.now() };
    const change = { card: { ...card, ...cardText, ...undone } };
    addUndoneDeeds(
      w,
      threadId,
      changeMessage(w, threadId, messageId, () => change),
    );
    const tool = card.tool ?? 'tool';
    logDecision(w, { decision: 'user-undone', requestId, tool, source: 'user', botId, threadId });
  });
}

/**
 * Keyed by request id. Restoring tables can take a while, so a second request joins the first
 * one.
 */
const runningUndos = new Map<string, Promise<void>>();

/** Reverts a change that a bot made without asking. A repeated call has no further effect. */
export async function undoAction(w: Workspace, threadId: string, id: string): Promise<void> {
  const request = findRequest(w, threadId, id);
  if (!request) throw new ApiError(404, 'request_not_found', 'This change does not exist.');
  const { card } = requireMessage(w, threadId, request.messageId);
  if (!card?.autoApplied) {
    throw new ApiError(409, 'not_undoable', 'This change cannot be undone.');
  }
  if (card.undone) return;
  const work = runningUndos.get(request.id) ?? revertAction(w, request, card);
  // There is no await between the lookup and this line, so two calls cannot both start a restore.
  runningUndos.set(request.id, work);
  // The entry goes after a failure too, or its rejected promise would answer every later attempt.
  await work.finally(() => runningUndos.delete(request.id));
}
