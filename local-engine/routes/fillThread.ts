/*
 * Appends sample messages to a thread, user and bot in turn, with each one the parent of the next,
 * inside one transaction.
 */
import { newId } from '../base/ids';
import { everydayMessage } from '../base/texts/practice/guide';
import type { Workspace } from '../context';
import type { MessageRecord } from '../wire';
import { storeMessage } from '../workspaces/threads/messages';
import { requireThread, setLeaf } from '../workspaces/threads/threads';

const HOUR = 3600_000;

/** Adds sample messages to a thread, spread over the time since its last message. */
export function fillThread(w: Workspace, threadId: string, count: number): void {
  w.db.transaction(() => {
    const { lastAt, leafId } = requireThread(w, threadId);
    const now = w.clock.now();
    // The step is at least 1 ms, even if no time has passed. With `lastAt` and `now` both 5000 and
    // 3 messages, the times become 5001, 5002 and 5003, because the maximum below keeps them
    // rising past the last message.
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
      if (index === count - 1) setLeaf(w, threadId, message.id, message.at);
    }
  });
}
