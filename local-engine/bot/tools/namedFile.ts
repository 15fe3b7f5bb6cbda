import { findBotFile, findFileByPath, type StoredFile } from '../../workspaces/files/files';
import { listThreadFiles } from '../../workspaces/threads/attachments';
import type { Turn } from '../turn/turn';

type ThreadScope = Pick<Turn, 'w' | 'botId' | 'threadId'>;

/** Notes for models show a name without some of its brackets and quotation marks. */
const simplify = (name: string): string => name.replace(/[^\p{L}\p{N}.]+/gu, ' ');

function findNamedFile({ w, botId, threadId }: ThreadScope, name: string): StoredFile | undefined {
  const files = listThreadFiles(w, threadId);
  const attached =
    files.findLast((one) => one.name === name) ??
    files.findLast((one) => simplify(one.name) === simplify(name));
  return attached ? findFileByPath(w, attached.path) : findBotFile(w, botId, name);
}

export const hasNamedFile = (scope: ThreadScope, name: string): boolean =>
  findNamedFile(scope, name) !== undefined;

/** Whether several files of the conversation have this name, of which the last one is meant. */
export function hasNamesake({ w, threadId }: ThreadScope, name: string): boolean {
  const named = listThreadFiles(w, threadId).filter((one) => simplify(one.name) === simplify(name));
  return new Set(named.map(({ path }) => path)).size > 1;
}

/**
 * Returns the file with this name from the conversation, or else from the bot's own files. Throws
 * if there is none.
 */
export function requireNamedFile(scope: ThreadScope, name: string): StoredFile {
  const file = findNamedFile(scope, name);
  if (file) return { ...file, name };
  const attached = listThreadFiles(scope.w, scope.threadId);
  const names = [...new Set(attached.map((one) => one.name))].join(', ') || 'none';
  throw new Error(`There is no file “${name}”. Files of this conversation: ${names}.`);
}
