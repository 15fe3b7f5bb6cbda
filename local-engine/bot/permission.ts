/*
 * Builds the answers for an action that needs permission: either a card on which the user decides,
 * or a change that is carried out at once. Both kinds return their text with an `atEnd` callback,
 * so logging and changing wait until that callback runs. `whoAllows` finds the source that
 * `doAtOnce` then records.
 */
import { newId } from '../ids';
import type { CardRecord } from '../wire';
import { findBot } from '../workspace/bots';
import { applyChange } from '../workspace/changes';
import { isAllowed, logDecision } from '../workspace/decisions';
import { findThread } from '../workspace/threads';
import type { Answer, Turn } from './turn';

type Proposal = CardRecord & { tool: string; allowKey: string };
export type Source = 'allowlist' | 'mode' | 'rule';

/** Puts an action before the user, who decides. */
export function askFor(turn: Turn, text: string, card: Proposal): Answer {
  const { w, botId, threadId } = turn;
  // Created outside the callback, so the log entry and the card carry the same id.
  const requestId = newId();
  const atEnd = () => {
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'card-shown', source: 'card' });
    const options = ['Allow', 'Deny'];
    return {
      card: { ...card, options, requestId, requestType: 'permission' as const, allowSession: true },
    };
  };
  return { text, atEnd };
}

/** Does an action without asking; the user can take it back. */
export function doAtOnce(turn: Turn, text: string, card: Proposal, source: Source): Answer {
  const { w, botId, threadId } = turn;
  const requestId = newId();
  const atEnd = () => {
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'auto-approved', source });
    return { card: { ...card, ...applyChange(w, botId, card), requestId, autoApplied: true } };
  };
  return { text, atEnd };
}

/** What already allows an action, if anything does. */
export function whoAllows(turn: Turn, allowKey: string): Source | null {
  const { w, botId, threadId } = turn;
  if (isAllowed(w, botId, allowKey, threadId)) return 'allowlist';
  const { settings } = findBot(w, botId);
  // The mode of the thread wins, and the bot's mode counts only when the thread has none. A thread
  // with some mode other than "auto" or "full" therefore yields null even if its bot is on "full".
  const mode = findThread(w, threadId).settings.approvalMode ?? settings.approvalMode;
  return mode === 'auto' || mode === 'full' ? 'mode' : null;
}
