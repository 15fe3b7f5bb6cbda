import { setImmediate as giveWay } from 'node:timers/promises';
import { Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import { guestIn, type Workspace } from '../../context';
import { publishBot } from '../../homes/bots/bots';
import {
  findMessage,
  findMessageBySend,
  forPage,
  idsTo,
  newestLeafBelow,
  storeMessage,
} from '../../homes/threads/messages';
import { copyStopped, listStopped } from '../../homes/threads/stoppedAnswers';
import {
  changeThread,
  createHiddenThread,
  dropHiddenThreads,
  findThread,
  moveLeaf,
  type Thread,
  touchThread,
} from '../../homes/threads/threads';
import { needAnswerable } from '../../sharing/loan';
import type { MessageRecord } from '../../wire';
import { withdrawRequests, withoutRequests } from '../asking/decide';
import { addUserMessage } from './conversation';
import { answerTo } from './reply';

function needIdle(w: Workspace, thread: Thread): void {
  if (!w.turns.of(thread.id)) return;
  throw new Refusal(409, 'thread_busy', 'Wait for the reply to finish and try again.');
}

export interface Edit {
  messageId: string;
  text: string;
  sendId: string;
}

/** Puts another version beside a message of the user and answers that one. */
export function editMessage(w: Workspace, thread: Thread, edit: Edit): MessageRecord {
  const known = findMessageBySend(w, edit.sendId);
  if (known) return known.message;
  needIdle(w, thread);
  needAnswerable({ w, botId: thread.botId, threadId: thread.id });
  const { role, parentId, authorId } = findMessage(w, thread.id, edit.messageId);
  if (role !== 'user' || authorId !== guestIn(w)) {
    throw new Refusal(400, 'not_your_message', 'Only your own messages can be changed.');
  }
  const { text, sendId } = edit;
  return w.db.transaction(() => {
    withdrawRequests(w, thread.id);
    const message = addUserMessage(w, thread.id, { text, sendId, parentId });
    w.turns.begin(w, thread.botId, thread.id, answerTo(text));
    return message;
  });
}

/** Shows the branch of a message, down to its newest end. */
export function switchBranch(w: Workspace, thread: Thread, messageId: string): string {
  needIdle(w, thread);
  const message = findMessage(w, thread.id, messageId);
  const leaf = newestLeafBelow(w, thread.id, messageId);
  moveLeaf(w, thread.id, leaf);
  // Every open page shows the branch to which the next message belongs.
  const shown = forPage(w, message);
  const frame = {
    kind: 'message.patch',
    threadId: thread.id,
    message: shown,
    reread: true,
  } as const;
  w.events.publish(w.accountId, frame);
  return leaf;
}

/** How many messages are copied at a time. */
const PART = 200;

/** Opens a new thread that begins with everything up to the given message. A long one is copied in
 * parts, between which others have their turn. */
export async function forkThread(w: Workspace, thread: Thread, messageId: string): Promise<Thread> {
  needIdle(w, thread);
  const ids = idsTo(w, thread.id, messageId);
  const { botId, settings } = thread;
  const title = phrase(w, 'Forked conversation');
  // A copy of an old chat can go on.
  const own = { ...settings, importedFrom: undefined };
  const forkId = createHiddenThread(w, { botId, title, settings: own });
  const copies = new Map<string | null | undefined, string>();
  const copied: Pick<MessageRecord, 'id' | 'turnId'>[] = [];
  const copyMessage = (id: string) => {
    const message = findMessage(w, thread.id, id);
    copied.push({ id, turnId: message.turnId });
    const copy = { ...message, ...withoutRequests(message), id: newId(), sendId: undefined };
    copy.parentId = copies.get(message.parentId) ?? null;
    copy.replyToId = copies.get(message.replyToId);
    copy.saidBefore = copies.get(message.saidBefore);
    if (settings.importedFrom && copy.role === 'bot') copy.saidByModel = true;
    copies.set(id, copy.id);
    storeMessage(w, forkId, copy);
    if (id === messageId) moveLeaf(w, forkId, copy.id, copy.at);
  };
  try {
    for (let at = 0; at < ids.length; at += PART) {
      w.db.transaction(() => ids.slice(at, at + PART).forEach(copyMessage));
      await giveWay();
    }
    return w.db.transaction(() => {
      for (const answer of listStopped(w, thread.id, copied)) {
        const afterId = copies.get(answer.afterId);
        if (afterId) copyStopped(w, forkId, { ...answer, afterId });
      }
      touchThread(w, forkId);
      changeThread(w, forkId, { contextFrom: copies.get(settings.contextFrom) });
      publishBot(w, botId, forkId);
      return findThread(w, forkId);
    });
  } catch (error) {
    w.db.attempt(() => dropHiddenThreads(w, forkId));
    throw error;
  }
}
