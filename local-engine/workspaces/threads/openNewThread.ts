import { defaultThreadTitles } from '../../../src/engine/records/thread';
import type { Workspace } from '../../context';
import {
  createThread,
  type NewThread,
  renameThread,
  requireThread,
  type Thread,
  touchThread,
} from './threads';

/** Whether a title is one that clients give to every new thread. */
export const hasDefaultTitle = (title: string): boolean => defaultThreadTitles.has(title);

/** Returns the newest thread of a bot that has no messages and no settings yet. */
function findEmptyThread(w: Workspace, botId: string): Thread | undefined {
  const found = w.db
    .all<{ id: string; title: string }>(
      `SELECT id, title FROM threads
        WHERE botId = ? AND accountId = ? AND archivedAt IS NULL AND lastAt = 0 AND record = '{}'
        ORDER BY updatedAt DESC, id DESC`,
      botId,
      w.accountId,
    )
    .find(({ title }) => hasDefaultTitle(title));
  return found && requireThread(w, found.id);
}

/**
 * Opens a thread for a new conversation. If the title is a default one, an existing empty thread
 * is used again.
 */
export function openNewThread(w: Workspace, thread: NewThread): Thread {
  const emptyThread = hasDefaultTitle(thread.title) ? findEmptyThread(w, thread.botId) : undefined;
  if (!emptyThread) return createThread(w, thread);
  touchThread(w, emptyThread.id);
  // The empty thread may have the default title of the other language.
  renameThread(w, emptyThread.id, thread.title);
  return requireThread(w, emptyThread.id);
}
