/*
 * Resolves a name given by a bot to a stored file, with one lookup behind both the plain check and
 * the variant that throws.
 */
import { findFileByPath, findFileOfBot, type StoredFile } from '../../homes/files/files';
import { filesOfThread } from '../../homes/threads/attachments';
import type { Turn } from '../turn/turn';

type Place = Pick<Turn, 'w' | 'botId' | 'threadId'>;

function lookUp({ w, botId, threadId }: Place, name: string): StoredFile | undefined {
  // The last attachment of that name wins. Once there is one, the bot's own files are not tried,
  // even if its path leads to no file.
  const known = filesOfThread(w, threadId).findLast((one) => one.name === name);
  return known ? findFileByPath(w, known.path) : findFileOfBot(w, botId, name);
}

export const isGiven = (place: Place, name: string): boolean => lookUp(place, name) !== undefined;

/** The file that a bot means by a name: one of this conversation, else one of its own. */
export function findGivenFile(place: Place, name: string): StoredFile {
  const file = lookUp(place, name);
  if (file) return { ...file, name };
  const attached = filesOfThread(place.w, place.threadId);
  const names = [...new Set(attached.map((one) => one.name))].join(', ') || 'none';
  throw new Error(`There is no file “${name}”. Files of this conversation: ${names}.`);
}
