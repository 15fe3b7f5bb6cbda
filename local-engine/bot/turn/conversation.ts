/*
 * Decides what becomes of a message that a person writes in a thread, and keeps storage, queue and
 * turns in step. A new message steers the running turn, waits in the queue, answers an open
 * question or begins a turn. Messages that waited go on later through steerWaiting, into a running
 * turn, or startNext, into a new one. A begun turn runs a script: answerTo for plain text,
 * continueAfter where a request was decided. Queue entries leave the queue in the same transaction
 * that hands them on, so none is lost or used twice.
 */
import { Refusal } from '../../base/http/refusal';
import { asPerson, type Workspace } from '../../context';
import { logTalk } from '../../homes/memory/dailyLog';
import { lookUpRoom } from '../../homes/rooms';
import { attachmentsIn, withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import { addMessage, changeMessage, findMessageBySend } from '../../homes/threads/messages';
import {
  enqueue,
  findWaiting,
  findWaitingBySend,
  leaveQueue,
  nextWaiting,
  type Waiting,
} from '../../homes/threads/queue';
import {
  closeRequest,
  findRequest,
  openRequests,
  type Request,
} from '../../homes/threads/requests';
import { findThread, touchThread } from '../../homes/threads/threads';
import { isShut } from '../../people/invitations';
import { needAnswerable } from '../../sharing/loan';
import type { MessageRecord } from '../../wire';
import { asksForHelp } from '../practice/practice';
import { wordsIn } from '../practice/words';
import { practices } from './means';
import { answerTo, continueAfter } from './reply';
import { nameByFirstMessage } from './threadTitle';
import type { Script } from './turn';

export interface Sending {
  botId: string;
  threadId: string;
  text: string;
  sendId: string;
  replyToId?: string;
  /** Whether the message may wait until the running turn is over. */
  isFollowUp: boolean;
}

/**
 * Holds either the stored message or queued with its queueId, never both.
 */
export interface Sent {
  ok: true;
  threadId: string;
  message?: MessageRecord;
  queued?: true;
  queueId?: string;
}

/** Takes a message of the user, once for each send id. */
export function receive(w: Workspace, sending: Sending): Sent {
  return w.db.transaction(() => {
    // Comes before needAnswerable, so a repeated send gets its first result even if the thread can
    // no longer be answered.
    const known = findSent(w, sending);
    if (known) return known;
    const { botId, threadId, text, sendId, replyToId } = sending;
    needAnswerable({ w, botId, threadId });
    const turn = w.turns.of(threadId);
    // A follow-up waits only while a turn runs; in an idle thread it is stored and answered at
    // once.
    if (turn && sending.isFollowUp) {
      const queueId = enqueue(w, { botId, threadId, text, sendId, replyToId });
      return { ok: true, threadId, queued: true, queueId };
    }
    // Must run before the message is stored, because findAnswered compares the question with the
    // leaf above the new message.
    const question = findAnswered(w, threadId, text);
    const message = addUserMessage(w, threadId, { text, sendId, replyToId });
    // A steered message leaves an open question as it is; only a new turn settles it.
    if (turn) turn.steer(message);
    else {
      const script = question && answerQuestion(w, question, text);
      w.turns.begin(w, botId, threadId, script ?? answerTo(text));
    }
    return { ok: true, threadId, message };
  });
}

/** A message that asks for nothing itself answers the question right above it. */
function findAnswered(w: Workspace, threadId: string, text: string): Request | undefined {
  const { leafId, botId } = findThread(w, threadId);
  const asksAnew = wordsIn(text).length > 0 || asksForHelp(text);
  // Only where practices(...) holds can a text that asks for something new pass the question by.
  // Elsewhere any text counts as the answer.
  if (asksAnew && practices({ w, botId, threadId })) return undefined;
  return openRequests(w, threadId).find(
    ({ kind, messageId }) => kind === 'question' && messageId === leafId,
  );
}

function answerQuestion(w: Workspace, question: Request, text: string): Script {
  const answered = withoutTags(text);
  changeMessage(w, question.threadId, question.messageId, ({ card }) => ({
    card: card && { ...card, answered, answeredText: answered },
  }));
  // Card and request are both settled before the script that continues after them is made.
  closeRequest(w, question);
  return continueAfter(w, question);
}

function findSent(w: Workspace, { sendId, threadId, text }: Sending): Sent | undefined {
  const stored = findMessageBySend(w, sendId);
  const waiting = findWaitingBySend(w, sendId);
  if (!stored && !waiting) return undefined;
  // The stored message wins over the waiting one. With send id “a” and text “Hi”, a second “Hi” in
  // the same thread returns the first result, while “Hello” or another thread is refused with 409.
  const [first, firstText] = stored
    ? [stored.threadId, stored.message.text]
    : [waiting?.threadId, waiting?.text];
  if (first !== threadId || firstText !== text) {
    const code = 'sendId already belongs to another message';
    throw new Refusal(409, code, 'This message was already sent with another text.', 'sendId');
  }
  if (stored) return { ok: true, threadId, message: stored.message };
  return { ok: true, threadId, queued: true, queueId: waiting?.id };
}

interface UserMessage {
  text: string;
  sendId?: string;
  replyToId?: string;
  parentId?: string | null;
}

export function addUserMessage(w: Workspace, threadId: string, message: UserMessage) {
  const attachments = attachmentsIn(w, message.text);
  const parts = attachments.length > 0 ? { ...message, attachments } : message;
  // Who writes there again wants to find it again.
  if (findThread(w, threadId).archivedAt !== null) touchThread(w, threadId);
  nameByFirstMessage(w, threadId, message.text);
  logTalk(w, findThread(w, threadId), message.text);
  return addMessage(w, threadId, { role: 'user', ...parts });
}

/** Hands a waiting message to the running turn; without one it simply begins. */
export function steerWaiting(w: Workspace, queueId: string): { steered?: true; queued?: true } {
  const item = findWaiting(w, queueId);
  // An unknown entry and one that has already left the queue get the same 404.
  if (item?.state !== 'waiting') {
    throw new Refusal(404, 'queued_message_not_found', 'No such queued message.');
  }
  const turn = w.turns.of(item.threadId);
  if (!turn) {
    // Begins the message that waits longest, which need not be this one.
    startNext(w, item.threadId);
    return { queued: true };
  }
  w.db.transaction(() => turn.steer(takeFromQueue(w, item)));
  return { steered: true };
}

function takeFromQueue(w: Workspace, item: Waiting): MessageRecord {
  leaveQueue(w, item.id, 'sent');
  const { text, threadId } = item;
  // The send id moves on to the stored message, so findSent still knows a late repeat. The queue
  // holds null where addUserMessage expects undefined.
  const [sendId, replyToId] = [item.sendId ?? undefined, item.replyToId ?? undefined];
  return addUserMessage(asPerson(w, item.guestId), threadId, { text, sendId, replyToId });
}

/** Begins what waits longest in a thread, if nothing runs there. */
export function startNext(last: Workspace, threadId: string): void {
  const next = nextWaiting(last, threadId);
  if (!next || last.turns.of(threadId)) return;
  // In a paused room, or for a shut account, the message simply stays in the queue.
  if (lookUpRoom(last, last.accountId)?.settings.isPaused) return;
  if (isShut(last, last.accountId)) return;
  const w = asPerson(last, next.guestId);
  w.db.transaction(() => {
    // scriptFor runs before begin, so the message has left the queue by the time the turn exists.
    const turn = w.turns.begin(w, next.botId, threadId, scriptFor(w, next), next.id);
    // DecisionTurns joins turns to requests by this id to find which turn followed a decision. It
    // is null for a plain message.
    w.db.run('UPDATE turns SET requestId = ? WHERE id = ?', next.requestId, turn.id);
  });
}

function scriptFor(w: Workspace, item: Waiting): Script {
  const request = item.requestId && findRequest(w, item.threadId, item.requestId);
  // In a thread with its own bot, the waiting text is stored only now.
  if (!request && findThread(w, item.threadId).botId) {
    return answerTo(takeFromQueue(w, item).text);
  }
  leaveQueue(w, item.id, 'sent');
  // In a room the message stands there already, for everybody to read.
  if (!request) return answerTo(item.text);
  return pointingBack(w, request, continueAfter(w, request));
}

/** Names the request that an answer follows where others stand between the two. */
function pointingBack(
  w: Workspace,
  { kind, threadId, messageId }: Request,
  script: Script,
): Script {
  // What was filled in stands as the user's own message right above the answer.
  if (kind === 'widget') return script;
  const last = readBranch(w, threadId).findLast((one) => !/^(activity|digest)$/.test(one.kind));
  if (last?.id === messageId) return script;
  // The script's own result is kept, but its replyToId is replaced by the message of the request.
  return async (turn) => ({ ...(await script(turn)), replyToId: messageId });
}
