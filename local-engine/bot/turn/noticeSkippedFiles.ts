import { findFileByPath } from '../../workspaces/files/files';
import { hasReadingFailed } from '../../workspaces/files/fileText';
import { listThreadFiles } from '../../workspaces/threads/attachments';
import { addNoticeOnce } from './addNoticeOnce';
import type { Turn } from './turn';

/**
 * Adds a notice for each file that was skipped because reading it takes too much time or memory.
 */
export function noticeSkippedFiles(turn: Turn): void {
  for (const { path, name } of listThreadFiles(turn.w, turn.threadId)) {
    const file = findFileByPath(turn.w, path);
    if (!file || !hasReadingFailed(file)) continue;
    const text = "The file {name} takes too long to read, so I'll answer without it.";
    addNoticeOnce(turn, { text, values: { name } });
  }
}
