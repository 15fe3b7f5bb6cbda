/*
 * Builds the settings store from a data store that exists at once and actions that are loaded
 * lazily. Reading, subscribing, starting and stopping work without the actions, which share the
 * same data store, engine and client once they arrive. The hook creates one store for the page and
 * starts it only after the first screen.
 */
import { useEffect, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { addLazyMethods, createLazyPart } from '../../engine/loading/lazyPart';
import type { EngineState } from '../engineState/types';
import { createDataStore } from './dataStore';
import { lazyStoreActions } from './lazyStoreActions';
import { onPersonChange } from './person';
import type { SettingsStore, SettingsValues } from './types';

/**
 * The state before anything has loaded, and again after a reset. Null means not loaded, while
 * lists start empty so that screens can go through them without a check.
 */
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
  // Does nothing until `start()` replaces it, so stopping a store that was never started is
  // harmless.
  let stopWatching = () => {};
  return addLazyMethods(
    {
      get: store.get,
      subscribe: store.subscribe,
      start() {
        stopWatching = onPersonChange(engine, store.reset);
      },
      // Looks up `stopWatching` when called. Passing the variable itself would fix the empty
      // function from before the start.
      stop: () => stopWatching(),
    },
    createLazyPart(lazyStoreActions, ({ createSettingsStoreActions }) =>
      createSettingsStoreActions(engine, api, store),
    ),
  );
}

/** Creates the settings store of the page. Only the root component calls this. */
export function useSettingsStore(engine: EngineState): SettingsStore {
  // The initializer runs for the first render only, so the store keeps its data across renders and
  // stays bound to the first `engine`.
  const [store] = useState(() => createSettingsStore(engine));
  useEffect(
    () =>
      startAfterFirstScreen(() => {
        store.start();
        return store.stop;
      }),
    [store],
  );
  return store;
}
