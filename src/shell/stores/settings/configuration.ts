/*
 * Connects the settings store to the engine's configuration, voices, media models and MCP servers.
 * Each load hands `store.load` the name of its error field and a function that fetches the values
 * to set, then turns a missing result into a fallback for the caller. Each save calls
 * `store.beginWrite()` first, sends the request, and writes the engine's answer, not the submitted
 * fields. A failed save therefore rejects before anything is written.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import { getConfig, patchConfig, putConfig } from '../../../engine/endpoints/config';
import { getMcpServers } from '../../../engine/endpoints/connections';
import { getMediaCatalog656, getVoices } from '../../../engine/endpoints/media';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { DataStore } from '../dataStore';
import type { SettingsStore, SettingsValues } from '../types';

/**
 * If the voice service explains why it returns no voices, its own text is shown. Other errors get
 * a general text.
 */
function voicesErrorText(error: unknown): string {
  // All three conditions must hold. With the code `tts_voices_failed`, the message "Quota used up"
  // is shown as it is, but an empty message falls back to the general text.
  const isOwnText =
    error instanceof EngineError && error.code === 'tts_voices_failed' && error.message !== '';
  return isOwnText ? error.message : engineErrorText(error);
}

/** Creates the actions for the engine's configuration, voices, media models and MCP servers. */
export function createConfigurationActions(
  api: EngineClient,
  store: DataStore<SettingsValues>,
): Pick<
  SettingsStore,
  | 'loadConfig'
  | 'saveConfig'
  | 'saveProviderConfig'
  | 'loadVoices'
  | 'loadMediaModels'
  | 'loadMcpServers'
> {
  return {
    async loadConfig() {
      const loaded = await store.load('configError', async () => ({
        config: await getConfig(api),
      }));
      // After a failed load the caller gets null, while the store keeps the configuration it
      // loaded before.
      return loaded?.config ?? null;
    },

    async saveConfig(...change) {
      // Must come before the request, so that a slower `loadConfig()` which started earlier cannot
      // replace the saved configuration.
      const write = store.beginWrite();
      const config = await patchConfig(api, ...change);
      write({ config, configError: null });
      return config;
    },

    async saveProviderConfig(...keys) {
      const write = store.beginWrite();
      const config = await putConfig(api, ...keys);
      write({ config, configError: null });
      return config;
    },

    async loadVoices() {
      // Unlike the configuration, old voices are not kept after a failure: the store and the
      // caller both get an empty list.
      const loaded = await store.load(
        'voicesError',
        async () => ({ voices: await getVoices(api) }),
        { onFailure: { voices: [] }, errorText: voicesErrorText },
      );
      return loaded?.voices ?? [];
    },

    async loadMediaModels() {
      await store.load(
        'mediaError',
        async () => {
          // One response fills both lists, so they share `mediaError` and are emptied together.
          const { images, videos } = await getMediaCatalog656(api);
          return { mediaModels: images, videoModels656: videos };
        },
        { onFailure: { mediaModels: [], videoModels656: [] } },
      );
    },

    async loadMcpServers() {
      const loaded = await store.load(
        'mcpError',
        async () => ({ mcpServers: await getMcpServers(api) }),
        { before: { mcpLoading: true }, after: { mcpLoading: false } },
      );
      // Null tells the caller that loading failed, as an empty list can be a valid answer.
      return loaded?.mcpServers ?? null;
    },
  };
}
