import { ApiError } from '../../base/http/apiError';
import { formatLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { changeMutationState } from '../../integrations/connectors/mutations';
import type { CardRecord, MessageRecord } from '../../wire';
import { findBot, publishBot } from '../../workspaces/bots/bots';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { allowAction, disallowAction } from '../../workspaces/threads/allowedActions';
import { applyCardChange, declineCardChange } from '../../workspaces/threads/cardChanges';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { addAnswerDeed } from '../../workspaces/threads/deeds';
import { publishInbox } from '../../workspaces/threads/inboxRows';
import { changeMessage, requireMessage } from '../../workspaces/threads/messages';
import { enqueue } from '../../workspaces/threads/queue';
import {
  closeRequest,
  describeEndedOwnerRequest,
  listOpenRequests,
  requireOpenRequest,
  type UserRequest,
} from '../../workspaces/threads/userRequests';
import { startNextQueued } from '../turn/receiveMessage';
import { describeApproval, markPendingCards } from './approvalScope';
import { askOnceMore } from './askOnceMore';
import { answerGuest, listSameQuestions } from './ownerDecision';

export interface Decision {
  behavior: 'allow' | 'deny' | 'answer';
  message?: string;
  /** Whether the same action is allowed in this thread from now on. */
  inThisChat?: boolean;
  /** Whether it follows from what the user has just allowed for good on another card. */
  isCovered?: boolean;
}

/** `asked_again`: nothing was decided, because the card now says more than before. */
type Outcome = 'allowed' | 'denied' | 'answered' | 'asked_again';

/** Closes a request with its outcome, then lets the bot continue with it. */
export function settleRequest(
  w: Workspace,
  request: UserRequest,
  change: (message: MessageRecord) => Partial<MessageRecord>,
): void {
  const { id: requestId, botId, threadId, messageId } = request;
  w.db.transaction(() => {
    const message = changeMessage(w, threadId, messageId, change);
    const { card } = message;
    closeRequest(w, request);
    addAnswerDeed(w, threadId, message);
    if (card?.guestWish || card?.roomWish) {
      if (card.guestWish) answerGuest(w, card);
      else w.callbacks.applyRoomAnswer(w, card);
      // The bot goes on somewhere else, so nothing else tells the pages that it no longer waits here.
      publishInbox(w);
      publishBot(w, botId, threadId);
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
  if (decision.behavior === 'allow' && askOnceMore(w, request)) return 'asked_again';
  const isOwnYes = decision.behavior === 'allow' && !decision.isCovered;
  const covered = isOwnYes ? listSameQuestions(w, request) : [];
  settleRequest(w, request, ({ card }) => ({
    card: card && applyDecision(w, request, card, decision),
  }));
  for (const one of covered) decide(w, threadId, one.id, { behavior: 'allow', isCovered: true });
  return ({ allow: 'allowed', deny: 'denied', answer: 'answered' } as const)[decision.behavior];
}

function applyDecision(
  w: Workspace,
  { id: requestId, botId, threadId, kind }: UserRequest,
  card: CardRecord,
  { behavior, message, inThisChat, isCovered }: Decision,
): CardRecord {
  if (kind === 'question') return { ...card, answered: message, answeredText: message };
  const isAllowed = behavior === 'allow';
  const tool = card.tool ?? 'tool';
  const log = { requestId, tool, botId, threadId };
  if (isCovered) logDecision(w, { ...log, decision: 'auto-approved', source: 'rule' });
  else {
    const decision = isAllowed ? 'user-approved' : 'user-denied';
    logDecision(w, { ...log, decision, source: 'user' });
  }
  // The action was allowed permanently while the card was open, but the final answer permits
  // less.
  const isNarrower = card.allowedFor === 'always' && (!isAllowed || inThisChat);
  if (isNarrower && card.allowKey) {
    // Earlier versions did not store for whom the answer was new.
    for (const id of card.newlyAllowed ?? [botId])
      if (findBot(w, id)) disallowAction(w, id, card.allowKey);
  }
  // This answer has settled the permanent permission. Other cards then decide only about themselves.
  if (card.allowedFor && card.allowKey) {
    markPendingCards(w, { botId, threadId }, card.allowKey, null);
  }
  if (!isAllowed) {
    declineCardChange(w, card);
    return { ...card, answered: 'Deny', denyReason: message };
  }
  if (inThisChat && card.allowKey) {
    for (const one of listResponsibleBots(w, { botId, threadId }))
      allowAction(w, one.botId, card.allowKey, one.threadId);
  }
  const approval = describeApproval(w, card, inThisChat ? 'here' : (card.allowedFor ?? 'once'));
  return { ...card, answered: 'Allow', ...approval, ...applyCardChange(w, botId, card) };
}

/**
 * Returns the interactive parts of a message in a closed state, so that nobody can answer them any
 * more.
 */
export function closeRequestParts(w: Workspace, message: MessageRecord) {
  const { widget, secret, signIn, mutation, ownerAsked } = message;
  const card = message.card ?? ownerAsked?.card;
  const stopped = true;
  const wording = !message.card && ownerAsked && describeEndedOwnerRequest(ownerAsked.card);
  return {
    ...(wording && { wording, text: formatLine(w, wording), ownerAsked: undefined }),
    // Clients suggest the options of the last card as replies.
    card: card && {
      ...card,
      requestId: undefined,
      options: undefined,
      stopped: !card.answered,
    },
    widget: widget && { ...widget, settled: widget.settled ?? {} },
    secret: secret && { ...secret, stopped },
    signIn: signIn && { ...signIn, stopped },
    mutation: mutation && { outcome: 'The user chose to do something else instead.', ...mutation },
  };
}

/** Closes a request without an answer. The card of an owner who was asked closes soon after. */
export function withdrawRequest(w: Workspace, request: UserRequest): void {
  const { id, botId, threadId, messageId, kind } = request;
  const { card } = requireMessage(w, threadId, messageId);
  if (kind === 'mutation') changeMutationState(w, id, 'pending_approval', 'expired');
  changeMessage(w, threadId, messageId, (message) => closeRequestParts(w, message));
  closeRequest(w, request);
  if (card?.roomWish) w.callbacks.applyRoomAnswer(w, card);
  publishInbox(w);
  publishBot(w, botId, threadId);
}

/**
 * Closes the open requests of a thread, or some of them, because the conversation continues another
 * way.
 */
export function withdrawRequests(
  w: Workspace,
  threadId: string,
  isAffected: (request: UserRequest) => boolean = () => true,
): void {
  w.db.transaction(() => {
    for (const request of listOpenRequests(w, threadId)) {
      // Requests for access are answered on another page, so they stay open whatever happens in this
      // conversation.
      if (request.kind !== 'access' && isAffected(request)) withdrawRequest(w, request);
    }
  });
}
