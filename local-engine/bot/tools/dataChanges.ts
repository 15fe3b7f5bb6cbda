/*
 * Keeps a single Undo card for each turn that changed data. It asks describeLoss what the turn has
 * done, then updates the card already posted by this turn or posts a new one and logs it.
 */
import { isDeepStrictEqual } from 'node:util';
import { newId } from '../../base/ids';
import { cardWords } from '../../base/words/wording';
import { describeLoss } from '../../homes/data/botData';
import { logDecision } from '../../homes/threads/decisions';
import { readBranch } from '../../homes/threads/history';
import { changeMessage } from '../../homes/threads/messages';
import type { Turn } from '../turn/turn';

/** Shows that an answer has changed or removed data, with one Undo for all of it. */
export function offerUndo(turn: Turn): void {
  const { w, id: turnId, botId, threadId } = turn;
  const dataRequest = describeLoss(w, botId, turnId);
  if (!dataRequest) return;
  // A turn can get here more than once, so its earlier card is looked for first.
  const known = readBranch(w, threadId).findLast(
    (message) => message.turnId === turnId && message.card?.dataRequest,
  );
  if (known?.card) {
    const card = { ...known.card, dataRequest };
    // An unchanged card is not written again.
    if (!isDeepStrictEqual(card, known.card))
      changeMessage(w, threadId, known.id, () => ({ card }));
    return;
  }
  const requestId = newId();
  const words = cardWords(w, { text: 'Data was changed or removed' });
  const card = { ...words, tool: 'data_sql', dataRequest, requestId, autoApplied: true };
  // Card and log entry share a requestId and are stored together.
  w.db.transaction(() => {
    turn.post({ text: '', card });
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'auto-approved', source: 'rule' });
  });
}
