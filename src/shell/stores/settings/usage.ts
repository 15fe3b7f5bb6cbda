import type { EngineClient } from '../../../engine/client/EngineClient';
import type { DataStore } from '../dataStore';
import type { SettingsStore, SettingsValues } from '../types';

export function createUsageVerbs(
  api: EngineClient,
  store: DataStore<SettingsValues>,
): Pick<SettingsStore, 'loadUsage' | 'loadPlanUsage' | 'loadCaps' | 'saveCaps'> {
  return {
    async loadUsage(...range) {
      await store.load('usageError', async () => ({ usage: await api.getUsage(...range) }), {
        before: { usageLoading: true },
        after: { usageLoading: false },
      });
    },

    async loadPlanUsage(force = false) {
      await store.load('planError', async () => ({ planUsage: await api.getPlanUsage(force) }), {
        before: { planLoading: true },
        after: { planLoading: false },
      });
    },

    async loadCaps() {
      await store.load('capsError', async () => ({ caps: await api.getUsageCaps() }));
    },

    async saveCaps(...change) {
      const write = store.begin();
      const caps = await api.saveUsageCaps(...change);
      write({ caps, capsError: null });
      return caps;
    },
  };
}
