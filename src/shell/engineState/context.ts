import { createStore, type Store } from '../../engine/store';
import { readFollowUps } from './followUpStorage';
import type { EngineOutside } from './outside';
import { createPieces } from './pieces';
import { readReasoningStore } from './reasoning';
import { applyRuntimeEvent, type LiveState } from './runtimeEvents';
import { readPartials } from './stopped';
import type { EngineActions, EngineContext, EngineCore } from './types';

/** What the files of the engine state share beyond the contract with the settings actions. */
export interface InnerContext extends EngineContext {
  outside: EngineOutside;
  /**
   * The store for work that waits for an answer. What it writes after a sign-out is dropped, so
   * that no late answer shows one person's data to the next.
   */
  ownCore(): Store<EngineCore>;
  /** Empties the store for whoever signs in next. */
  forgetPerson(kept: Partial<EngineCore>): void;
  pieces: ReturnType<typeof createPieces>;
  /** Threads whose turn the user is stopping. */
  stopping: Set<string>;
  /** For each bot list that is on its way: the turns that began or ended meanwhile. */
  turnsDuringLists: Set<Map<string, boolean>>;
  /** How often the engine told its follow-up queues. */
  queuesTold: number;
  /** Threads that may lack messages from while the stream was cut. */
  torn: Set<string>;
}

export const emptyCore: EngineCore = {
  session: null,
  cloudSession: null,
  authPhase: 'loading',
  unreachable: false,
  loading: true,
  refreshing: false,
  allBots: [],
  selection: null,
  coreError: null,
  threadsSeq70: {},
  activeLeafByThread: {},
  hasEarlierByThread: {},
  routines: [],
  runs: [],
  instances: [],
  devices: [],
  connections: [],
  surfaceStatus: null,
  sectionErrors: {},
  livePhase: 'closed',
  liveRetry: 0,
  liveBusySeq70: {},
  liveActivityByThread: {},
  toolStepsByThread: {},
  streamsSeq70: {},
  reasoningStore: {},
  stoppedPartials: [],
  sending: false,
  sendError: null,
  sendErrorRaw: null,
  engineQueues: {},
  localQueue: [],
  engineSteers579: null,
  archiveBusy676: null,
  routineBusy: null,
  notice: null,
};

export function createContext(
  outside: EngineOutside,
  onAuthLost: (path: string) => void,
): InnerContext {
  const core = createStore<EngineCore>({
    ...emptyCore,
    reasoningStore: readReasoningStore(outside.tab),
    localQueue: readFollowUps(outside.tab),
    stoppedPartials: readPartials(outside.tab),
  });
  let person = 0;

  const pieces = createPieces(outside.nextFrame, (events) =>
    core.set((state) => {
      let live: LiveState = state;
      for (const event of events) {
        live = { ...live, ...applyRuntimeEvent(live, event, outside.now()) };
      }
      return live;
    }),
  );

  return {
    api: outside.createClient(onAuthLost),
    core,
    actions: {} as EngineActions,
    now: outside.now,
    outside,
    ownCore() {
      const own = person;
      return {
        ...core,
        set: (change) => {
          if (own === person) core.set(change);
        },
      };
    },
    forgetPerson(kept) {
      pieces.flush();
      person += 1;
      core.set({ ...emptyCore, ...kept });
    },
    pieces,
    stopping: new Set(),
    turnsDuringLists: new Set(),
    queuesTold: 0,
    torn: new Set(),
  };
}
