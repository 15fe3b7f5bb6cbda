import { newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import { findBot } from '../../homes/bots/bots';
import { applyChange } from '../../homes/threads/changes';
import { isAllowed, logDecision } from '../../homes/threads/decisions';
import { findThread } from '../../homes/threads/threads';
import { isFree } from '../../people/confirmRights';
import { addMutation, type MutationRequest, newMutationId } from '../../reach/connectors/mutations';
import { browserRight } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import type { Answer, Turn } from '../turn/turn';

type Proposal = CardRecord & { tool: string };
export type Source = 'allowlist' | 'mode' | 'rule';

/** Puts an action before the user, who decides. One without an `allowKey` is asked for each time. */
export function askFor(turn: Turn, text: string, card: Proposal): Answer {
  const { w, botId, threadId } = turn;
  const { requestId = newId(), allowKey } = card;
  const allowSession = allowKey !== undefined;
  const atEnd = () => {
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'card-shown', source: 'card' });
    const options = ['Allow', 'Deny'];
    const request = { options, requestId, requestType: 'permission' as const };
    return { card: { ...card, ...request, allowSession } };
  };
  return { text, atEnd };
}

/** Puts what a model wants before the user. With the yes its tool runs, and tells what there is now. */
export const askForCard = (turn: Turn, card: Proposal): Answer =>
  askFor(turn, '', { ...card, ownCall: true });

/** Puts a change at a service before the user, by a link to all that would be sent. */
export function askToConfirm(turn: Turn, serviceName: string, request: MutationRequest): Answer {
  const { w, botId, threadId } = turn;
  const intentId = newMutationId();
  const atEnd = () => {
    addMutation(w, threadId, intentId, request);
    const log = { requestId: intentId, tool: 'service_request', botId, threadId };
    logDecision(w, { ...log, decision: 'card-shown', source: 'card' });
    return { mutation: { intentId, state: 'pending_approval' } };
  };
  const text =
    'I have prepared this for **{service}**. It is only sent with your yes:\n\n[See what will be sent](/?c9={intentId})';
  return { text: phrase(w, text, { service: serviceName, intentId }), atEnd };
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

/** Puts a change before the user, or makes it at once where that is allowed already. */
export function propose(
  turn: Turn,
  card: Proposal & { allowKey: string },
  say: (allowedBy: ReturnType<typeof whoAllows>) => string = () => '',
): Answer {
  const allowedBy = whoAllows(turn, card.allowKey);
  const text = say(allowedBy);
  return allowedBy ? doAtOnce(turn, text, card, allowedBy) : askFor(turn, text, card);
}

/** The same for what a model has called for, which goes on behind a change that is made at once. */
export function proposeCall(
  turn: Turn,
  card: Proposal & { allowKey: string },
  call: ToolCall,
): Answer {
  const allowedBy = whoAllows(turn, card.allowKey);
  if (!allowedBy) return { ...askForCard(turn, card), call };
  return { ...doAtOnce(turn, '', card, allowedBy), call, isDone: true };
}

/** Puts a call before the user; nothing when it is allowed already, which is recorded. The call runs
 * with the yes. */
export function askForCall(
  turn: Turn,
  card: Proposal & { allowKey: string },
  call: ToolCall,
): Answer | null {
  const { w, botId, threadId } = turn;
  const { tool } = card;
  const source = whoAllows(turn, card.allowKey);
  const isElsewhere = Boolean(card.serviceCall || card.serverCall);
  if (!source) return { ...(isElsewhere ? askFor(turn, '', card) : askForCard(turn, card)), call };
  logDecision(w, { decision: 'auto-approved', requestId: newId(), tool, source, botId, threadId });
  return null;
}

/** What already allows an action, if anything does. */
export function whoAllows(turn: Turn, allowKey: string): Exclude<Source, 'rule'> | null {
  const { w, botId, threadId } = turn;
  if (allowKey.startsWith('browser:') && browserRight(w, botId) !== 'act') return null;
  if (isAllowed(w, botId, allowKey, threadId)) return 'allowlist';
  const { settings } = findBot(w, botId);
  const mode = findThread(w, threadId).settings.approvalMode ?? settings.approvalMode;
  return isFree(mode) ? 'mode' : null;
}
