import { Refusal } from '../../base/http/refusal';
import { cardWords } from '../../base/words/wording';
import type { Workspace } from '../../context';
import { type DataRequest, restoreData } from '../../homes/data/botData';
import { applyChange, declineChange, revertChange } from '../../homes/threads/changes';
import { allow, disallow, logDecision } from '../../homes/threads/decisions';
import { changeMessage, findMessage } from '../../homes/threads/messages';
import { enqueue } from '../../homes/threads/queue';
import {
  closeRequest,
  findRequest,
  needOpenRequest,
  openRequests,
  type Request,
} from '../../homes/threads/requests';
import { moveMutation } from '../../reach/connectors/mutations';
import type { CardRecord, MessageRecord } from '../../wire';
import { startNext } from '../turn/conversation';
import { sayYes } from './allowedActions';
import { answerGuest } from './answerGuest';

export interface Decision {
  behavior: 'allow' | 'deny' | 'answer';
  message?: string;
  /** Whether the same action may happen again in this thread without asking. */
  always?: boolean;
}

type Outcome = 'allowed' | 'denied' | 'answered';

/** Closes what a message asked for with its outcome, then lets the bot act on it. */
export function settle(
  w: Workspace,
  request: Request,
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
      w.upstairs.answerRoom(w, card);
      return;
    }
    enqueue(w, { botId, threadId, requestId, text: '' });
    w.db.afterCommit(() => startNext(w, threadId));
  });
}

/** Takes the user's answer to an approval or question card. */
export function decide(w: Workspace, threadId: string, id: string, decision: Decision): Outcome {
  const request = needOpenRequest(w, threadId, id);
  const isPermission = request.kind === 'permission';
  if (isPermission === (decision.behavior === 'answer')) {
    throw new Refusal(400, 'wrong_answer', 'This answer does not fit the question.', 'behavior');
  }
  if (!isPermission && !decision.message?.trim()) {
    throw new Refusal(400, 'empty_answer', 'Write an answer first.', 'message');
  }
  settle(w, request, ({ card }) => ({ card: card && decided(w, request, card, decision) }));
  return ({ allow: 'allowed', deny: 'denied', answer: 'answered' } as const)[decision.behavior];
}

function decided(
  w: Workspace,
  { id: requestId, botId, threadId, kind }: Request,
  card: CardRecord,
  { behavior, message, always }: Decision,
): CardRecord {
  if (kind === 'question') return { ...card, answered: message, answeredText: message };
  const isAllowed = behavior === 'allow';
  const tool = card.tool ?? 'tool';
  const decision = isAllowed ? 'user-approved' : 'user-denied';
  logDecision(w, { decision, requestId, tool, source: 'user', botId, threadId });
  // It was allowed for good a moment ago, but this answer says less.
  const isLess = card.allowedFor === 'always' && (!isAllowed || always);
  if (isLess && card.allowKey) disallow(w, botId, card.allowKey);
  if (!isAllowed) {
    declineChange(w, card);
    return { ...card, answered: 'Deny', denyReason: message };
  }
  if (always && card.allowKey) allow(w, botId, card.allowKey, threadId);
  const yes = sayYes(w, card, always ? 'here' : (card.allowedFor ?? 'once'));
  return { ...card, answered: 'Allow', ...yes, ...applyChange(w, botId, card) };
}

async function takeBack(w: Workspace, request: Request, card: CardRecord): Promise<void> {
  const { id: requestId, botId, threadId, messageId } = request;
  if (card.dataRequest) await restoreData(w, botId, card.dataRequest as DataRequest);
  w.db.transaction(() => {
    const head = card.words?.head ?? card.title;
    const words = cardWords(w, head, revertChange(w, card));
    changeMessage(w, threadId, messageId, () => ({ card: { ...card, ...words, undone: true } }));
    const tool = card.tool ?? 'tool';
    logDecision(w, { decision: 'user-undone', requestId, tool, source: 'user', botId, threadId });
  });
}

/** By the id of its request. To bring tables back takes a while. */
const running = new Map<string, Promise<void>>();

/** Takes back what a bot changed on its own. Whoever presses twice finds it done. */
export async function undo(w: Workspace, threadId: string, id: string): Promise<void> {
  const request = findRequest(w, threadId, id);
  if (!request) throw new Refusal(404, 'request_not_found', 'This change does not exist.');
  const { card } = findMessage(w, threadId, request.messageId);
  if (!card?.autoApplied) {
    throw new Refusal(409, 'not_undoable', 'This change cannot be undone.');
  }
  if (card.undone) return;
  const work = running.get(request.id) ?? takeBack(w, request, card);
  running.set(request.id, work);
  await work.finally(() => running.delete(request.id));
}

/** What a message asks for, shown as no longer to be answered. */
export function withoutRequests(message: MessageRecord) {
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

/** Takes back what still waits in a thread, or what one bot waits for there, because the conversation
 * takes another way. */
export function withdrawRequests(w: Workspace, threadId: string, botId?: string): void {
  // Whoever asks for access waits for an answer whatever is said here.
  const isMeant = (request: Request) =>
    request.kind !== 'access' && (!botId || request.botId === botId);
  for (const request of openRequests(w, threadId).filter(isMeant)) {
    if (request.kind === 'mutation') moveMutation(w, request.id, 'pending_approval', 'expired');
    changeMessage(w, threadId, request.messageId, withoutRequests);
    closeRequest(w, request);
  }
}
