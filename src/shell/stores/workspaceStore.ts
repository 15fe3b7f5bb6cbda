/*
 * Builds the workspace store from a data store, a few direct methods and actions that are loaded
 * lazily. `start` connects it to the engine: a change of person clears the data, a connected
 * session keeps the inbox fresh, and an unfinished GitHub sign-in is checked until its state
 * changes. The hook creates one store for the component and starts it through
 * `startAfterFirstScreen`.
 */
import { useEffect, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { addLazyMethods, createLazyPart } from '../../engine/loading/lazyPart';
import type { EngineState } from '../engineState/types';
import { createDataStore } from './dataStore';
import { lazyStoreActions } from './lazyStoreActions';
import { getSessionKey, onPersonChange } from './person';
import { startPoll } from './poll';
import type { WorkspaceStore, WorkspaceValues } from './types';

const inboxIntervalMs = 60_000;
const githubIntervalMs = 2_000;

const empty: WorkspaceValues = {
  inbox: [],
  inboxCount: 0,
  unreadByThread: {},
  inboxError: null,
  vault: null,
  vaultError: null,
  presets: [],
  presetsError: null,
  skills: [],
  skillsError: null,
  library: null,
  libraryError: null,
  storage: null,
  email: null,
  emailError: null,
  github: null,
  githubError: null,
  teamMap: null,
  publishedApps: [],
  skillBurgers: [],
  profileError: null,
};

export function createWorkspaceStore(
  engine: EngineState,
  api = new EngineClient(() => engine.authLost577()),
): WorkspaceStore {
  const store = createDataStore(empty);
  let cleanups: (() => void)[] = [];

  const workspaceStore: WorkspaceStore = addLazyMethods(
    {
      get: store.get,
      subscribe: store.subscribe,
      start() {
        // Call `stop` before starting again, because this replaces the list of earlier cleanups.
        cleanups = [
          // This listener comes first, so that the data of the last person is cleared before the
          // inbox of the next one loads.
          onPersonChange(engine, store.reset),
          startPoll({
            subscribe: engine.subscribe,
            // The text names what is polled, and null means nothing is. When the counter goes from
            // 0 to 1, the text changes although the session is the same.
            subject: () => {
              const { authPhase, inboxChanges } = engine.get();
              // `inboxChanges` increases when a bot asks something or the user responds. The
              // polling then starts again and reloads the inbox at once.
              return authPhase === 'connected' ? `${getSessionKey(engine)} ${inboxChanges}` : null;
            },
            intervalMs: inboxIntervalMs,
            tick: () => workspaceStore.loadInbox(),
            onBegin: () => workspaceStore.loadInbox(),
          }),
          startPoll({
            subscribe: store.subscribe,
            // Follows the store and not the engine, so `startGithub` begins the checks by storing
            // its answer, and a finished sign-in ends them.
            subject: () => {
              const state = store.get().github?.state;
              return state === 'installing' || state === 'signing-in' ? state : null;
            },
            intervalMs: githubIntervalMs,
            tick: () => workspaceStore.loadGithub(),
          }),
        ];
      },
      stop() {
        for (const cleanup of cleanups) cleanup();
        cleanups = [];
      },
    },
    createLazyPart(lazyStoreActions, ({ createWorkspaceStoreActions }) =>
      createWorkspaceStoreActions(api, store),
    ),
  );
  return workspaceStore;
}

/** Creates the workspace store of the page. Only the root component calls this. */
export function useWorkspaceStore(engine: EngineState): WorkspaceStore {
  // The function form keeps React from building a new store on each render.
  const [store] = useState(() => createWorkspaceStore(engine));
  useEffect(
    () =>
      startAfterFirstScreen(() => {
        store.start();
        // Handed over as the cleanup. It works without its object, because `stop` uses only
        // variables of the enclosing function.
        return store.stop;
      }),
    [store],
  );
  return store;
}
