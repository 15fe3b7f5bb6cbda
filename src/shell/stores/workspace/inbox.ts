import type { EngineClient } from '../../../engine/client/EngineClient';
import {
  getInbox,
  getInboxCount,
  markAllInboxRead,
  markInbox,
} from '../../../engine/endpoints/inbox';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';
import { countUnread } from './countUnread';

export function createInboxActions(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadInbox' | 'markInbox' | 'markAllInboxRead'> {
  async function loadInbox(): Promise<void> {
    await store.load('inboxError', async () => {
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
