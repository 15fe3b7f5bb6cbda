import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { storeMessage } from './messages';
import { findThread, moveLeaf } from './threads';

export type Talk = Pick<
  MessageRecord,
  'role' | 'text' | 'at' | 'authorId' | 'from' | 'saidByModel' | 'attachments'
>;

/** Puts what was said elsewhere at the end of a thread, without telling the open pages. */
export function copyTalk(w: Workspace, threadId: string, talk: Talk[]): void {
  let parentId = findThread(w, threadId).leafId;
  for (const said of talk) {
    const id = newId();
    storeMessage(w, threadId, { ...said, id, kind: 'text', parentId });
    parentId = id;
  }
  if (parentId) moveLeaf(w, threadId, parentId, talk.at(-1)?.at);
}
