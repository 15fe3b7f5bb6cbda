/*
 * Loads usage, plan limits and caps into the settings store, and saves caps. Failed loads end up
 * in the matching error field, whereas a failed `saveCaps` rejects and leaves the stored caps
 * alone.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import {
  getPlanUsage,
  getUsage,
  getUsageCaps,
  saveUsageCaps,
} from '../../../engine/endpoints/usage';
import type { DataStore } from '../dataStore';
import type { SettingsStore, SettingsValues } from '../types';

export function createUsageActions(
  api: EngineClient,
  store: DataStore<SettingsValues>,
): Pick<SettingsStore, 'loadUsage' | 'loadPlanUsage' | 'loadCaps' | 'saveCaps'> {
  return {
    async loadUsage(...range) {
      // When the range changes during a load, the last request wins: the earlier answer is ignored
      // and `usageLoading` stays true until the later one arrives.
      await store.load('usageError', async () => ({ usage: await getUsage(api, ...range) }), {
        before: { usageLoading: true },
        after: { usageLoading: false },
      });
    },

    async loadPlanUsage(force = false) {
      await store.load('planError', async () => ({ planUsage: await getPlanUsage(api, force) }), {
        before: { planLoading: true },
        after: { planLoading: false },
      });
    },

    async loadCaps() {
      await store.load('capsError', async () => ({ caps: await getUsageCaps(api) }));
    },

    async saveCaps(...change) {
      // Taken before the request, as in `saveConfig`, to rank this save above loads that are
      // already running.
      const write = store.beginWrite();
      const caps = await saveUsageCaps(api, ...change);
      write({ caps, capsError: null });
      return caps;
    },
  };
}
