import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { storeMessage } from './messages';
import { requireThread, setLeaf } from './threads';

export type CopiedMessage = Pick<
  MessageRecord,
  'role' | 'text' | 'at' | 'authorId' | 'from' | 'saidByModel' | 'attachments'
>;

/** Adds messages from elsewhere to the end of a thread, without sending them to open pages. */
export function copyMessages(w: Workspace, threadId: string, messages: CopiedMessage[]): void {
  let parentId = requireThread(w, threadId).leafId;
  for (const message of messages) {
    const id = newId();
    storeMessage(w, threadId, { ...message, id, kind: 'text', parentId });
    parentId = id;
  }
  if (parentId) setLeaf(w, threadId, parentId, messages.at(-1)?.at);
}
