import { ApiError } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { letOthersPass } from '../../base/letOthersPass';
import { translate } from '../../base/texts/language';
import { guestIdOf, type Workspace } from '../../context';
import { requireAnswerable } from '../../sharing/loan';
import type { MessageRecord } from '../../wire';
import { publishBot } from '../../workspaces/bots/bots';
import { familyOf } from '../../workspaces/threads/deeds';
import {
  findMessageBySendId,
  findNewestLeaf,
  listIdsTo,
  requireMessage,
  storeMessage,
  toClientMessage,
} from '../../workspaces/threads/messages';
import { copyStoppedAnswer, listStoppedAnswers } from '../../workspaces/threads/stoppedAnswers';
import {
  changeThread,
  createHiddenThread,
  deleteHiddenThreads,
  requireThread,
  setLeaf,
  type Thread,
  touchThread,
} from '../../workspaces/threads/threads';
import { closeRequestParts, withdrawRequests } from '../approvals/decide';
import { answerMessage } from './answerMessage';
import { addUserMessage } from './receiveMessage';

function requireIdle(w: Workspace, thread: Thread): void {
  if (!w.turns.get(thread.id)) return;
  throw new ApiError(409, 'thread_busy', 'Wait for the reply to finish and try again.');
}

export interface MessageEdit {
  messageId: string;
  text: string;
  sendId: string;
}

/** Adds an edited version of a user message as a new branch and answers it. */
export function editMessage(w: Workspace, thread: Thread, edit: MessageEdit): MessageRecord {
  const existing = findMessageBySendId(w, edit.sendId);
  if (existing) return existing.message;
  requireIdle(w, thread);
  requireAnswerable({ w, botId: thread.botId, threadId: thread.id });
  const original = requireMessage(w, thread.id, edit.messageId);
  const { role, parentId, authorId, firstAskedAt = original.at } = original;
  if (role !== 'user' || authorId !== guestIdOf(w)) {
    throw new ApiError(400, 'not_your_message', 'Only your own messages can be changed.');
  }
  const { text, sendId } = edit;
  return w.db.transaction(() => {
    // What the bot asked before this message still waits for an answer.
    const kept = new Set(parentId ? listIdsTo(w, thread.id, parentId) : []);
    withdrawRequests(w, thread.id, (request) => !kept.has(request.messageId));
    const message = addUserMessage(w, thread.id, { text, sendId, parentId, firstAskedAt });
    w.turns.start(w, thread.botId, thread.id, answerMessage(text));
    return message;
  });
}

/** Switches to the branch of a message, down to its latest message. */
export function switchBranch(w: Workspace, thread: Thread, messageId: string): string {
  requireIdle(w, thread);
  const message = requireMessage(w, thread.id, messageId);
  const leaf = findNewestLeaf(w, thread.id, messageId);
  setLeaf(w, thread.id, leaf);
  // Makes all open pages load this branch, so that they agree on where the next message belongs.
  const shown = toClientMessage(w, message);
  const frame = {
    kind: 'message.patch',
    threadId: thread.id,
    message: shown,
    reread: true,
  } as const;
  w.events.publish(w.accountId, frame);
  return leaf;
}

const COPY_BATCH = 200;

/**
 * Creates a thread with a copy of all messages up to the given one. Long threads are copied in
 * batches, so that other requests are not blocked.
 */
export async function forkThread(w: Workspace, thread: Thread, messageId: string): Promise<Thread> {
  requireIdle(w, thread);
  const path = listIdsTo(w, thread.id, messageId);
  const { botId, settings } = thread;
  const title = translate(w, 'Forked conversation');
  // Imported chats are read-only, but a copy can be continued.
  const ownSettings = { importedFrom: undefined, importedTitle: undefined };
  const copiedSettings = { ...settings, ...ownSettings, family: familyOf(thread) };
  const forkId = createHiddenThread(w, { botId, title, settings: copiedSettings });
  const ids = new Map<string | null | undefined, string>();
  const messages: Pick<MessageRecord, 'id' | 'turnId'>[] = [];
  const copyMessage = (id: string) => {
    const message = requireMessage(w, thread.id, id);
    messages.push({ id, turnId: message.turnId });
    const copy = { ...message, ...closeRequestParts(w, message), id: newId(), sendId: undefined };
    copy.copyOf = message.copyOf ?? id;
    // What followed the user's answer to the last question is not copied.
    if (id === messageId) copy.heardBy = undefined;
    copy.parentId = ids.get(message.parentId) ?? null;
    copy.replyToId = ids.get(message.replyToId);
    copy.saidBefore = ids.get(message.saidBefore);
    if (settings.importedFrom && copy.role === 'bot') copy.saidByModel = true;
    ids.set(id, copy.id);
    storeMessage(w, forkId, copy);
    if (id === messageId) setLeaf(w, forkId, copy.id, copy.at);
  };
  try {
    for (let at = 0; at < path.length; at += COPY_BATCH) {
      w.db.transaction(() => path.slice(at, at + COPY_BATCH).forEach(copyMessage));
      await letOthersPass();
    }
    return w.db.transaction(() => {
      for (const answer of listStoppedAnswers(w, thread.id, messages)) {
        const afterId = ids.get(answer.afterId);
        if (afterId) copyStoppedAnswer(w, forkId, { ...answer, afterId });
      }
      touchThread(w, forkId);
      changeThread(w, forkId, { contextFrom: ids.get(settings.contextFrom) });
      publishBot(w, botId, forkId);
      return requireThread(w, forkId);
    });
  } catch (error) {
    w.db.attempt(() => deleteHiddenThreads(w, forkId));
    throw error;
  }
}
