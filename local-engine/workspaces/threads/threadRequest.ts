import { collapseText } from '../../../src/engine/migration/text';
import type { TranslatableText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { publishBot } from '../bots/bots';
import { requireThread, type Thread } from './threads';

/** A proposal to rename a chat, to archive it or to restore it. */
export interface ThreadRequest {
  threadId: string;
  title?: string;
  isArchived?: boolean;
  /** The values before the change. */
  earlier?: Pick<Thread, 'title' | 'archivedAt'>;
}

function updateThread(
  w: Workspace,
  id: string,
  { title, archivedAt }: Pick<Thread, 'title' | 'archivedAt'>,
) {
  const sql = 'UPDATE threads SET title = ?, archivedAt = ? WHERE id = ? AND accountId = ?';
  w.db.run(sql, title, archivedAt, id, w.accountId);
  publishBot(w, requireThread(w, id).botId, id);
}

/**
 * Does what is requested. Returns the request with the earlier values, which are needed to undo
 * it.
 */
export function applyThreadRequest(w: Workspace, request: ThreadRequest): ThreadRequest {
  const { threadId, isArchived } = request;
  const title = request.title && collapseText(request.title);
  const earlier = requireThread(w, threadId);
  const archivedAt =
    isArchived === undefined ? earlier.archivedAt : isArchived ? w.clock.now() : null;
  updateThread(w, threadId, { title: title ?? earlier.title, archivedAt });
  return {
    ...request,
    ...(title && { title }),
    earlier: { title: earlier.title, archivedAt: earlier.archivedAt },
  };
}

/**
 * Undoes a request, but keeps later changes of the chat. Returns a text that describes the
 * current state.
 */
export function revertThreadRequest(w: Workspace, request: ThreadRequest): TranslatableText {
  const { threadId, title, isArchived, earlier } = request;
  const now = requireThread(w, threadId);
  const before = earlier && now.title === title ? earlier.title : now.title;
  const archivedAt = earlier && isArchived !== undefined ? earlier.archivedAt : now.archivedAt;
  updateThread(w, threadId, { title: before, archivedAt });
  if (isArchived !== undefined) {
    return { text: archivedAt ? 'The chat is in the archive.' : 'The chat is in the list again.' };
  }
  return { text: 'The chat is called “{title}”.', values: { title: before } };
}
