import { findFileByPath, findFileOfBot, type StoredFile } from '../../homes/files/files';
import { filesOfThread } from '../../homes/threads/attachments';
import type { Turn } from '../turn/turn';

/** The file that a bot means by a name: one of this conversation, else one of its own. */
export function findGivenFile({ w, botId, threadId }: Turn, name: string): StoredFile {
  const attached = filesOfThread(w, threadId);
  const known = attached.findLast((one) => one.name === name);
  const file = known ? findFileByPath(w, known.path) : findFileOfBot(w, botId, name);
  if (file) return { ...file, name };
  const names = [...new Set(attached.map((one) => one.name))].join(', ') || 'none';
  throw new Error(`There is no file “${name}”. Files of this conversation: ${names}.`);
}
