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

/** Leaves alone what has been done to the chat since for another reason. */
export function untidyThread(w: Workspace, request: ThreadRequest): void {
  const { threadId, title, isArchived, earlier } = request;
  const now = findThread(w, threadId);
  if (!earlier) return;
  place(w, threadId, {
    title: now.title === title ? earlier.title : now.title,
    archivedAt: isArchived === undefined ? now.archivedAt : earlier.archivedAt,
  });
}
