import { useEffect, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import type { EngineState } from '../engineState/types';
import { createDataStore } from './dataStore';
import { pickOperations, settingsOperations } from './operations';
import { watchPerson } from './person';
import { createConfigurationVerbs } from './settings/configuration';
import { createImportVerbs } from './settings/imports';
import { createNewBotVerbs } from './settings/newBots';
import { createUsageVerbs } from './settings/usage';
import type { SettingsStore, SettingsValues } from './types';

const empty: SettingsValues = {
  config: null,
  configError: null,
  voices: [],
  voicesError: null,
  mediaModels: [],
  videoModels656: [],
  mediaError: null,
  usage: null,
  usageError: null,
  usageLoading: false,
  planUsage: null,
  planError: null,
  planLoading: false,
  caps: null,
  capsError: null,
  mcpServers: [],
  mcpError: null,
  mcpLoading: false,
  detection: null,
  grok: null,
  connector: null,
  importError: null,
  grokError: null,
  importLoading: false,
  webOnly: false,
};

export function createSettingsStore(
  engine: EngineState,
  api = new EngineClient(() => engine.authLost577()),
): SettingsStore {
  const store = createDataStore(empty);
  let stopWatching = () => {};
  return {
    get: store.get,
    subscribe: store.subscribe,
    start() {
      stopWatching = watchPerson(engine, store.empty);
    },
    stop: () => stopWatching(),
    api656: api,
    ...createConfigurationVerbs(api, store),
    ...createUsageVerbs(api, store),
    ...createImportVerbs(api, store),
    ...createNewBotVerbs(api, engine),
    ...pickOperations(api, settingsOperations),
    addServer: api.addOpenAICompatible,
    registerMcpServer: api.createMcpServer,
    setMcpServerEnabled: api.patchMcpServerEnabled,
    loadVaultSecretsMetadata: api.getVaultSecretsMetadata,
  };
}

/** The one settings store of the page. Only the root calls this. */
export function useSettingsStore(engine: EngineState): SettingsStore {
  const [store] = useState(() => createSettingsStore(engine));
  useEffect(() => {
    store.start();
    return () => store.stop();
  }, [store]);
  return store;
}
