import { findFileByPath } from '../../homes/files/files';
import { isTooHeavy } from '../../homes/files/fileText';
import { filesOfThread } from '../../homes/threads/attachments';
import { sayOnce } from './sayOnce';
import type { Turn } from './turn';

/** Tells the user of files that take more time or memory than one may. */
export function sayLeftOut(turn: Turn): void {
  for (const { path, name } of filesOfThread(turn.w, turn.threadId)) {
    const file = findFileByPath(turn.w, path);
    if (!file || !isTooHeavy(file)) continue;
    const text = 'The file {name} takes too long to read, so I answer without it.';
    sayOnce(turn, { text, values: { name } });
  }
}
