/*
 * Fills a thread with sample messages in one transaction, chaining them from the thread's current
 * leaf and moving the leaf at the end.
 */
import { newId } from '../base/ids';
import { everydayMessage } from '../base/words/samples/guide';
import type { Workspace } from '../context';
import { storeMessage } from '../homes/threads/messages';
import { findThread, moveLeaf } from '../homes/threads/threads';
import type { MessageRecord } from '../wire';

const HOUR = 3600_000;

/** Adds everyday messages to a thread, spread over the time before now. */
export function fillThread(w: Workspace, threadId: string, count: number): void {
  w.db.transaction(() => {
    const { lastAt, leafId } = findThread(w, threadId);
    const now = w.clock.now();
    // Spreads the messages evenly, at most an hour apart. With `lastAt` 0, `now` 1001 and 10
    // messages, the step is 100 and the times run from 1 to 901.
    const step = Math.min(HOUR, Math.max(1, Math.floor((now - lastAt - 1) / count)));
    let parentId = leafId;
    for (let index = 0; index < count; index += 1) {
      const message: MessageRecord = {
        id: newId(),
        role: index % 2 === 0 ? 'user' : 'bot',
        kind: 'text',
        text: everydayMessage(index),
        at: Math.max(lastAt + index + 1, now - (count - index) * step),
        parentId,
      };
      storeMessage(w, threadId, message);
      parentId = message.id;
      if (index === count - 1) moveLeaf(w, threadId, message.id, message.at);
    }
  });
}
