import { ApiError } from '../../base/http/apiError';
import { asPerson, type Workspace } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import { requireAnswerable } from '../../sharing/loan';
import type { MessageRecord } from '../../wire';
import { isWorkingForOther } from '../../workspaces/bots/delegatedJobs';
import { logConversation } from '../../workspaces/memory/dailyLog';
import { findRoom } from '../../workspaces/rooms';
import { parseAttachments, withoutAttachmentTags } from '../../workspaces/threads/attachments';
import {
  addMessage,
  changeMessage,
  findMessage,
  findMessageBySendId,
} from '../../workspaces/threads/messages';
import {
  closeQueueItem,
  enqueue,
  findNextQueueItem,
  findQueueItem,
  findQueueItemBySendId,
  type QueueItem,
} from '../../workspaces/threads/queue';
import { readBranchFrom } from '../../workspaces/threads/threadContext';
import { changeThread, requireThread, touchThread } from '../../workspaces/threads/threads';
import {
  closeRequest,
  findRequest,
  listOpenRequests,
  type UserRequest,
} from '../../workspaces/threads/userRequests';
import { findKeywords } from '../practice/keywords';
import { isHelpRequest } from '../practice/practiceBot';
import { answerMessage, continueAfterDecision } from './answerMessage';
import { isSaid } from './pendingCalls';
import { setFirstTitle } from './threadTitle';
import type { TurnHandler } from './turn';
import { usesPracticeBot } from './turnResources';

export interface IncomingMessage {
  botId: string;
  threadId: string;
  text: string;
  sendId: string;
  replyToId?: string;
  /**
   * Whether the message waits until the running turn has finished. Otherwise the running turn
   * takes it up.
   */
  isFollowUp: boolean;
}

export interface SendResult {
  ok: true;
  threadId: string;
  message?: MessageRecord;
  queued?: true;
  queueId?: string;
}

/**
 * Stores a message of the user and starts a turn, or queues it. A repeated send id returns the
 * first result.
 */
export function receiveMessage(w: Workspace, incoming: IncomingMessage): SendResult {
  return w.db.transaction(() => {
    const earlier = findEarlierSend(w, incoming);
    if (earlier) return earlier;
    const { botId, threadId, text, sendId, replyToId } = incoming;
    requireAnswerable({ w, botId, threadId });
    const turn = w.turns.get(threadId);
    if (turn && incoming.isFollowUp) {
      const queueId = enqueue(w, { botId, threadId, text, sendId, replyToId });
      return { ok: true, threadId, queued: true, queueId };
    }
    const question = findAnsweredQuestion(w, threadId, text);
    const message = addUserMessage(w, threadId, { text, sendId, replyToId });
    if (turn) turn.steer(message);
    else {
      const handler = question && answerQuestion(w, question, text);
      w.turns.start(w, botId, threadId, handler ?? answerMessage(text));
    }
    return { ok: true, threadId, message };
  });
}

/** Returns the open question after which nobody has said anything in the conversation. */
function findLastQuestion(w: Workspace, threadId: string): UserRequest | undefined {
  const questions = listOpenRequests(w, threadId).filter(({ kind }) => kind === 'question');
  let id = questions.length > 0 ? requireThread(w, threadId).leafId : null;
  while (id) {
    const message = findMessage(w, threadId, id);
    const question = questions.find(({ messageId }) => messageId === id);
    if (question || !message || isSaid(message)) return question;
    id = message.parentId;
  }
  return undefined;
}

/**
 * Returns the open question directly above a new message, which the message answers. With the
 * practice bot, a message with a keyword is a new request instead.
 */
function findAnsweredQuestion(
  w: Workspace,
  threadId: string,
  text: string,
): UserRequest | undefined {
  const question = findLastQuestion(w, threadId);
  if (!question) return undefined;
  const { botId } = requireThread(w, threadId);
  const isNewRequest = findKeywords(text).length > 0 || isHelpRequest(text);
  return isNewRequest && usesPracticeBot({ w, botId, threadId }) ? undefined : question;
}

function answerQuestion(w: Workspace, question: UserRequest, text: string): TurnHandler {
  const answered = withoutAttachmentTags(text);
  changeMessage(w, question.threadId, question.messageId, ({ card }) => ({
    card: card && { ...card, answered, answeredText: answered, answeredInChat: true },
  }));
  closeRequest(w, question);
  return continueAfterDecision(w, question);
}

function findEarlierSend(
  w: Workspace,
  { sendId, threadId, text }: IncomingMessage,
): SendResult | undefined {
  const stored = findMessageBySendId(w, sendId);
  const waiting = findQueueItemBySendId(w, sendId);
  if (!stored && !waiting) return undefined;
  const [first, firstText] = stored
    ? [stored.threadId, stored.message.text]
    : [waiting?.threadId, waiting?.text];
  if (first !== threadId || firstText !== text) {
    const code = 'sendId already belongs to another message';
    throw new ApiError(409, code, 'This message was already sent with another text.', 'sendId');
  }
  if (stored) return { ok: true, threadId, message: stored.message };
  return { ok: true, threadId, queued: true, queueId: waiting?.id };
}

interface UserMessage {
  text: string;
  sendId?: string;
  replyToId?: string;
  parentId?: string | null;
  firstAskedAt?: number;
  isForm?: boolean;
}

export function addUserMessage(w: Workspace, threadId: string, message: UserMessage) {
  const attachments = parseAttachments(w, message.text);
  const parts = attachments.length > 0 ? { ...message, attachments } : message;
  // Writing in an archived chat moves it back to the open ones.
  const { archivedAt, settings } = requireThread(w, threadId);
  if (archivedAt !== null) touchThread(w, threadId);
  // Once the task of another bot is over, the bot works for the person who writes to it.
  if (settings.askedFrom && !isWorkingForOther(w, threadId))
    changeThread(w, threadId, { askedFrom: undefined });
  setFirstTitle(w, threadId, message.text);
  logConversation(w, requireThread(w, threadId), message.text);
  return addMessage(w, threadId, { role: 'user', ...parts });
}

/**
 * Passes a queued message to the running turn. Without a running turn, starts the next queued
 * message.
 */
export function steerQueuedMessage(
  w: Workspace,
  queueId: string,
): { steered?: true; queued?: true } {
  const item = findQueueItem(w, queueId);
  if (item?.state !== 'waiting') {
    throw new ApiError(404, 'queued_message_not_found', 'No such queued message.');
  }
  const turn = w.turns.get(item.threadId);
  if (!turn) {
    startNextQueued(w, item.threadId);
    return { queued: true };
  }
  w.db.transaction(() => turn.steer(takeFromQueue(w, item)));
  return { steered: true };
}

function takeFromQueue(w: Workspace, item: QueueItem): MessageRecord {
  closeQueueItem(w, item.id, 'sent');
  const { text, threadId } = item;
  const [sendId, replyToId] = [item.sendId ?? undefined, item.replyToId ?? undefined];
  return addUserMessage(asPerson(w, item.guestId), threadId, { text, sendId, replyToId });
}

/** Starts the oldest queued message of a thread, unless a turn is running there. */
export function startNextQueued(last: Workspace, threadId: string): void {
  const next = findNextQueueItem(last, threadId);
  if (!next || last.turns.get(threadId)) return;
  if (findRoom(last, last.accountId)?.settings.isPaused) return;
  if (isBlocked(last, last.accountId)) return;
  const w = asPerson(last, next.guestId);
  w.db.transaction(() => {
    const turn = w.turns.start(w, next.botId, threadId, makeHandler(w, next), next.id);
    w.db.run('UPDATE turns SET requestId = ? WHERE id = ?', next.requestId, turn.id);
  });
}

/** A turn that waited for a free slot when the engine stopped. */
interface WaitingTurn {
  id: string;
  threadId: string;
  requestId: string | null;
  /** The message above the answer. */
  afterId: string | null;
}

function makeHandler(w: Workspace, item: QueueItem): TurnHandler {
  const request = item.requestId && findRequest(w, item.threadId, item.requestId);
  if (!request && requireThread(w, item.threadId).botId) {
    return answerMessage(takeFromQueue(w, item).text);
  }
  closeQueueItem(w, item.id, 'sent');
  // In a room, the message was already stored when it was sent, so that everyone could read it.
  if (!request) return answerMessage(item.text);
  return withReplyReference(w, request, continueAfterDecision(w, request));
}

/**
 * Returns the handler of a turn that has not begun, although its message or decision was already
 * taken from the queue.
 */
export function makeHandlerAgain(
  w: Workspace,
  { id, threadId, requestId, afterId }: WaitingTurn,
): TurnHandler {
  const request = requestId && findRequest(w, threadId, requestId);
  if (request) return withReplyReference(w, request, continueAfterDecision(w, request));
  const said = readBranchFrom(w, threadId, afterId ?? '').filter(({ role }) => role === 'user');
  const text = said.map((message) => message.text).join('\n\n');
  return answerMessage(findQueueItem(w, id)?.text ?? text);
}

/**
 * Makes the answer refer to the request that it follows, if other messages were written in
 * between.
 */
function withReplyReference(
  w: Workspace,
  { kind, threadId, messageId }: UserRequest,
  handler: TurnHandler,
): TurnHandler {
  // A submitted form is already a message of the user directly above the answer.
  if (kind === 'widget') return handler;
  const last = readBranchFrom(w, threadId, messageId).findLast(
    ({ kind }) => !/^(activity|digest)$/.test(kind),
  );
  if (last?.id === messageId) return handler;
  return async (turn) => ({ ...(await handler(turn)), replyToId: messageId });
}
