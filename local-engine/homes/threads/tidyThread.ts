import type { Wording } from '../../base/words/wording';
import type { Workspace } from '../../context';
import { publishBot } from '../bots/bots';
import { findThread, type Thread } from './threads';

/** A chat that gets another name, goes into the archive or comes back from there. */
export interface ThreadRequest {
  threadId: string;
  title?: string;
  isArchived?: boolean;
  /** How it was before. */
  earlier?: Pick<Thread, 'title' | 'archivedAt'>;
}

function place(
  w: Workspace,
  id: string,
  { title, archivedAt }: Pick<Thread, 'title' | 'archivedAt'>,
) {
  const sql = 'UPDATE threads SET title = ?, archivedAt = ? WHERE id = ? AND accountId = ?';
  w.db.run(sql, title, archivedAt, id, w.accountId);
  publishBot(w, findThread(w, id).botId, id);
}

/** Does what is asked for. Gives the request with the way back. */
export function tidyThread(w: Workspace, request: ThreadRequest): ThreadRequest {
  const { threadId, title, isArchived } = request;
  const earlier = findThread(w, threadId);
  const archivedAt =
    isArchived === undefined ? earlier.archivedAt : isArchived ? w.clock.now() : null;
  place(w, threadId, { title: title ?? earlier.title, archivedAt });
  return { ...request, earlier: { title: earlier.title, archivedAt: earlier.archivedAt } };
}

/** Leaves alone what has been done to the chat since for another reason. Gives the words for what
 * holds now. */
export function untidyThread(w: Workspace, request: ThreadRequest): Wording {
  const { threadId, title, isArchived, earlier } = request;
  const now = findThread(w, threadId);
  const before = earlier && now.title === title ? earlier.title : now.title;
  const archivedAt = earlier && isArchived !== undefined ? earlier.archivedAt : now.archivedAt;
  place(w, threadId, { title: before, archivedAt });
  if (isArchived !== undefined) {
    return { text: archivedAt ? 'The chat is in the archive.' : 'The chat is in the list again.' };
  }
  return { text: 'The chat is called “{title}”.', values: { title: before } };
}
