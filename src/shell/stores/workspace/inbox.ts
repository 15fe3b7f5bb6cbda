import type { EngineClient } from '../../../engine/client/EngineClient';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

export function createInboxVerbs(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadInbox' | 'markInbox' | 'markAllInboxRead'> {
  async function loadInbox(): Promise<void> {
    await store.load('inboxError', async () => {
      const [inbox, inboxCount] = await Promise.all([api.getInbox(), api.getInboxCount()]);
      return { inbox, inboxCount };
    });
  }

  return {
    loadInbox,
    async markInbox(itemId, action) {
      await api.markInbox(itemId, action);
      await loadInbox();
    },
    async markAllInboxRead() {
      await api.markAllInboxRead();
      await loadInbox();
    },
  };
}
