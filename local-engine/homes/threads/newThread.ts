import { unnamedTitles } from '../../../src/engine/records/thread';
import type { Workspace } from '../../context';
import {
  createThread,
  findThread,
  type NewThread,
  nameThread,
  type Thread,
  touchThread,
} from './threads';

/** Whether a thread still bears the title under which clients open one. */
export const isUnnamed = (title: string): boolean => unnamedTitles.has(title);

/** The newest thread of a bot in which nobody has written or set anything yet. */
function findUntouched(w: Workspace, botId: string): Thread | undefined {
  const found = w.db
    .all<{ id: string; title: string }>(
      `SELECT id, title FROM threads
        WHERE botId = ? AND accountId = ? AND archivedAt IS NULL AND lastAt = 0 AND record = '{}'
        ORDER BY updatedAt DESC, id DESC`,
      botId,
      w.accountId,
    )
    .find(({ title }) => isUnnamed(title));
  return found && findThread(w, found.id);
}

/** Opens a thread to write in. Without a name of its own it is the empty one that waits already. */
export function openNewThread(w: Workspace, thread: NewThread): Thread {
  const untouched = isUnnamed(thread.title) ? findUntouched(w, thread.botId) : undefined;
  if (!untouched) return createThread(w, thread);
  touchThread(w, untouched.id);
  // It may bear the title of the other language.
  nameThread(w, untouched.id, thread.title);
  return findThread(w, untouched.id);
}
