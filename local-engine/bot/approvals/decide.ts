import { ApiError } from '../../base/http/apiError';
import { createCardText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { changeMutationState } from '../../integrations/connectors/mutations';
import type { CardRecord, MessageRecord } from '../../wire';
import { type DataUndo, restoreData } from '../../workspaces/data/botData';
import {
  applyCardChange,
  declineCardChange,
  revertCardChange,
} from '../../workspaces/threads/cardChanges';
import { allowAction, disallowAction, logDecision } from '../../workspaces/threads/decisions';
import { changeMessage, requireMessage } from '../../workspaces/threads/messages';
import { enqueue } from '../../workspaces/threads/queue';
import {
  closeRequest,
  findRequest,
  listOpenRequests,
  requireOpenRequest,
  type UserRequest,
} from '../../workspaces/threads/userRequests';
import { startNextQueued } from '../turn/receiveMessage';
import { describeApproval } from './allowedActions';
import { answerGuest } from './answerGuest';

export interface Decision {
  behavior: 'allow' | 'deny' | 'answer';
  message?: string;
  /** Whether the same action is allowed in this thread from now on. */
  always?: boolean;
}

type Outcome = 'allowed' | 'denied' | 'answered';

/** Closes a request with its outcome, then lets the bot continue with it. */
export function settleRequest(
  w: Workspace,
  request: UserRequest,
  change: (message: MessageRecord) => Partial<MessageRecord>,
): void {
  const { id: requestId, botId, threadId, messageId } = request;
  w.db.transaction(() => {
    const { card } = changeMessage(w, threadId, messageId, change);
    closeRequest(w, request);
    if (card?.guestWish) {
      answerGuest(w, card);
      return;
    }
    if (card?.roomWish) {
      w.callbacks.applyRoomAnswer(w, card);
      return;
    }
    enqueue(w, { botId, threadId, requestId, text: '' });
    w.db.afterCommit(() => startNextQueued(w, threadId));
  });
}

export function decide(w: Workspace, threadId: string, id: string, decision: Decision): Outcome {
  const request = requireOpenRequest(w, threadId, id);
  const isPermission = request.kind === 'permission';
  if (isPermission === (decision.behavior === 'answer')) {
    throw new ApiError(400, 'wrong_answer', 'This answer does not fit the question.', 'behavior');
  }
  if (!isPermission && !decision.message?.trim()) {
    throw new ApiError(400, 'empty_answer', 'Write an answer first.', 'message');
  }
  settleRequest(w, request, ({ card }) => ({
    card: card && applyDecision(w, request, card, decision),
  }));
  return ({ allow: 'allowed', deny: 'denied', answer: 'answered' } as const)[decision.behavior];
}

function applyDecision(
  w: Workspace,
  { id: requestId, botId, threadId, kind }: UserRequest,
  card: CardRecord,
  { behavior, message, always }: Decision,
): CardRecord {
  if (kind === 'question') return { ...card, answered: message, answeredText: message };
  const isAllowed = behavior === 'allow';
  const tool = card.tool ?? 'tool';
  const decision = isAllowed ? 'user-approved' : 'user-denied';
  logDecision(w, { decision, requestId, tool, source: 'user', botId, threadId });
  // The action was allowed permanently while the card was open, but the final answer permits
  // less.
  const isNarrower = card.allowedFor === 'always' && (!isAllowed || always);
  if (isNarrower && card.allowKey) disallowAction(w, botId, card.allowKey);
  if (!isAllowed) {
    declineCardChange(w, card);
    return { ...card, answered: 'Deny', denyReason: message };
  }
  if (always && card.allowKey) allowAction(w, botId, card.allowKey, threadId);
  const approval = describeApproval(w, card, always ? 'here' : (card.allowedFor ?? 'once'));
  return { ...card, answered: 'Allow', ...approval, ...applyCardChange(w, botId, card) };
}

async function revertAction(w: Workspace, request: UserRequest, card: CardRecord): Promise<void> {
  const { id: requestId, botId, threadId, messageId } = request;
  if (card.dataRequest) await restoreData(w, botId, card.dataRequest as DataUndo);
  w.db.transaction(() => {
    const head = card.words?.head ?? card.title;
    const cardText = createCardText(w, head, revertCardChange(w, card));
    changeMessage(w, threadId, messageId, () => ({ card: { ...card, ...cardText, undone: true } }));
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
  runningUndos.set(request.id, work);
  await work.finally(() => runningUndos.delete(request.id));
}

/**
 * Returns the interactive parts of a message in a closed state, so that the user can no longer
 * answer them.
 */
export function closeRequestParts(message: MessageRecord) {
  const { card, widget, secret, signIn, mutation } = message;
  const stopped = true;
  return {
    card: card && { ...card, requestId: undefined, stopped: !card.answered },
    widget: widget && { ...widget, settled: widget.settled ?? {} },
    secret: secret && { ...secret, stopped },
    signIn: signIn && { ...signIn, stopped },
    mutation: mutation && { outcome: 'The user took another way instead.', ...mutation },
  };
}

/**
 * Closes the open requests of a thread, or those of one bot in it, because the conversation
 * continues another way.
 */
export function withdrawRequests(w: Workspace, threadId: string, botId?: string): void {
  // Requests for access are answered by another person, so they stay open whatever happens in
  // this conversation.
  const isAffected = (request: UserRequest) =>
    request.kind !== 'access' && (!botId || request.botId === botId);
  for (const request of listOpenRequests(w, threadId).filter(isAffected)) {
    if (request.kind === 'mutation')
      changeMutationState(w, request.id, 'pending_approval', 'expired');
    changeMessage(w, threadId, request.messageId, closeRequestParts);
    closeRequest(w, request);
  }
}
