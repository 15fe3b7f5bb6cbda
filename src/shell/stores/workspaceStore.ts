import { useEffect, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { addLaterVerbs, laterPart } from '../../engine/loading/laterPart';
import type { EngineState } from '../engineState/types';
import { createDataStore } from './dataStore';
import { laterVerbs } from './laterVerbs';
import { sessionKey, watchPerson } from './person';
import { startPoll } from './poll';
import type { WorkspaceStore, WorkspaceValues } from './types';

const inboxEveryMs = 60_000;
const githubEveryMs = 2_000;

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
  let running: (() => void)[] = [];

  const whole: WorkspaceStore = addLaterVerbs(
    {
      get: store.get,
      subscribe: store.subscribe,
      start() {
        running = [
          // First, so that a new person's inbox is read after the last one's was emptied.
          watchPerson(engine, store.empty),
          startPoll({
            subscribe: engine.subscribe,
            subject: () => {
              const { authPhase, inboxChanges } = engine.get();
              // Whatever a bot asks, or was answered, stands in the inbox at once.
              return authPhase === 'connected' ? `${sessionKey(engine)} ${inboxChanges}` : null;
            },
            everyMs: inboxEveryMs,
            tick: () => whole.loadInbox(),
            onBegin: () => whole.loadInbox(),
          }),
          startPoll({
            subscribe: store.subscribe,
            subject: () => {
              const state = store.get().github?.state;
              return state === 'installing' || state === 'signing-in' ? state : null;
            },
            everyMs: githubEveryMs,
            tick: () => whole.loadGithub(),
          }),
        ];
      },
      stop() {
        for (const end of running) end();
        running = [];
      },
    },
    laterPart(laterVerbs, ({ createWorkspaceVerbs }) => createWorkspaceVerbs(api, store)),
  );
  return whole;
}

/** The one workspace store of the page. Only the root calls this. */
export function useWorkspaceStore(engine: EngineState): WorkspaceStore {
  const [store] = useState(() => createWorkspaceStore(engine));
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
