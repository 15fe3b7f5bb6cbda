/*
 * Turns the recorded data changes of a turn into one card in its thread. The first call posts the
 * card, and later calls in that turn find it by the turn id and replace only its data request, so
 * its request id stays valid for Undo.
 */
import { isDeepStrictEqual } from 'node:util';
import { newId } from '../../base/ids';
import { createCardText } from '../../base/texts/translatableText';
import { findDataUndo } from '../../workspaces/data/botData';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { changeMessage } from '../../workspaces/threads/messages';
import { readBranch } from '../../workspaces/threads/threadContext';
import type { Turn } from '../turn/turn';

/**
 * Posts a card with one Undo button for everything that a turn has changed or deleted in the
 * bot's data, or updates the existing card.
 */
export function offerDataUndo(turn: Turn): void {
  const { w, id: turnId, botId, threadId } = turn;
  const dataRequest = findDataUndo(w, botId, turnId);
  if (!dataRequest) return;
  const existing = readBranch(w, threadId).findLast(
    (message) => message.turnId === turnId && message.card?.dataRequest,
  );
  if (existing?.card) {
    const card = { ...existing.card, dataRequest };
    // An equal card is not written again, so calls without new changes leave the message alone.
    if (!isDeepStrictEqual(card, existing.card))
      changeMessage(w, threadId, existing.id, () => ({ card }));
    return;
  }
  const requestId = newId();
  const cardText = createCardText(w, { text: 'Data was changed or removed' });
  const card = { ...cardText, tool: 'data_sql', dataRequest, requestId, autoApplied: true };
  // The card and its log entry are saved together, so neither exists without the other.
  w.db.transaction(() => {
    turn.post({ text: '', card });
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'auto-approved', source: 'rule' });
  });
}
