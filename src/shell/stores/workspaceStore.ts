import { useEffect, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import type { EngineState } from '../engineState/types';
import { createDataStore } from './dataStore';
import { pickOperations, workspaceOperations } from './operations';
import { sessionKey, watchPerson } from './person';
import { startPoll } from './poll';
import type { WorkspaceStore, WorkspaceValues } from './types';
import { createAccountVerbs } from './workspace/accounts';
import { createBotContentVerbs } from './workspace/botContent';
import { createInboxVerbs } from './workspace/inbox';
import { createProfileVerbs } from './workspace/profile';
import { createVaultVerbs } from './workspace/vault';

const inboxEveryMs = 60_000;
const githubEveryMs = 2_000;

const empty: WorkspaceValues = {
  inbox: [],
  inboxCount: 0,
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
  const inbox = createInboxVerbs(api, store);
  const accounts = createAccountVerbs(api, store);
  let running: (() => void)[] = [];

  return {
    get: store.get,
    subscribe: store.subscribe,
    start() {
      running = [
        // First, so that a new person's inbox is read after the last one's was emptied.
        watchPerson(engine, store.empty),
        startPoll({
          subscribe: engine.subscribe,
          subject: () =>
            engine.get().authPhase === 'connected' ? (sessionKey(engine) ?? 'connected') : null,
          everyMs: inboxEveryMs,
          tick: inbox.loadInbox,
          onBegin: inbox.loadInbox,
        }),
        startPoll({
          subscribe: store.subscribe,
          subject: () => {
            const state = store.get().github?.state;
            return state === 'installing' || state === 'signing-in' ? state : null;
          },
          everyMs: githubEveryMs,
          tick: accounts.loadGithub,
        }),
      ];
    },
    stop() {
      for (const end of running) end();
      running = [];
    },
    ...inbox,
    ...createVaultVerbs(api, store),
    ...createBotContentVerbs(api, store),
    ...accounts,
    ...createProfileVerbs(api, store),
    ...pickOperations(api, workspaceOperations),
  };
}

/** The one workspace store of the page. Only the root calls this. */
export function useWorkspaceStore(engine: EngineState): WorkspaceStore {
  const [store] = useState(() => createWorkspaceStore(engine));
  useEffect(() => {
    store.start();
    return () => store.stop();
  }, [store]);
  return store;
}
