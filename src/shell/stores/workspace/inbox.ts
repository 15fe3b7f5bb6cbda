/*
 * Loads the inbox into the store and marks its items as read or otherwise handled on the engine.
 * Both ways of marking wait for the engine and then load everything again, so the list, the total
 * and the numbers for each thread are not adjusted by hand.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import {
  getInbox,
  getInboxCount,
  markAllInboxRead,
  markInbox,
} from '../../../engine/endpoints/inbox';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

/** Counts the unread answers of each thread. */
export function countUnread(inbox: InboxItem[]): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const { kind, read, origin } of inbox) {
    if (kind !== 'answer' || read || !origin) continue;
    counts[origin.threadId] = (counts[origin.threadId] ?? 0) + 1;
  }
  return counts;
}

export function createInboxActions(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadInbox' | 'markInbox' | 'markAllInboxRead'> {
  async function loadInbox(): Promise<void> {
    await store.load('inboxError', async () => {
      // Both requests must succeed. If one fails, neither result is returned, so a new list is not
      // stored beside an old count.
      const [inbox, inboxCount] = await Promise.all([getInbox(api), getInboxCount(api)]);
      return { inbox, inboxCount, unreadByThread: countUnread(inbox) };
    });
  }

  return {
    loadInbox,
    async markInbox(itemId, action) {
      await markInbox(api, itemId, action);
      await loadInbox();
    },
    async markAllInboxRead() {
      await markAllInboxRead(api);
      await loadInbox();
    },
  };
}
