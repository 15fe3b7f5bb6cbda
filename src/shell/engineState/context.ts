import type { Message, RuntimeEvent } from '../../engine/records/types';
import { createStore, type Store } from '../../engine/store';
import { takeNotice } from './lastNotice';
import { createPieces } from './live/pieces';
import { readReasoningStore } from './live/reasoning';
import { readPartials } from './live/stopped';
import type { EngineOutside, LaterOutside } from './outside';
import { readFollowUps } from './sending/followUpStorage';
import { readOpened } from './threads/openThread';
import type { EngineActions, EngineContext, EngineCore } from './types';

/** What the files of the engine state share beyond the contract with the settings actions. */
export interface InnerContext extends EngineContext {
  outside: EngineOutside & Partial<LaterOutside>;
  /**
   * The store for work that waits for an answer. What it writes after a sign-out is dropped, so
   * that no late answer shows one person's data to the next.
   */
  ownCore(): Store<EngineCore>;
  /** Empties the store for whoever signs in next. */
  forgetPerson(kept: Partial<EngineCore>): void;
  pieces: ReturnType<typeof createPieces>;
  /** Set by the live feed, from which the pieces come. */
  applyPieces(pieces: RuntimeEvent[]): void;
  /** Threads whose turn the user is stopping. */
  stopping: Set<string>;
  /** For each bot list that is on its way: the turns that began or ended meanwhile. */
  turnsDuringLists: Set<Map<string, boolean>>;
  /** For each page of messages that is on its way: those that changed meanwhile, by their ids. */
  changesDuringPages: Set<Map<string, Message>>;
  /** How often the engine told its follow-up queues. */
  queuesTold: number;
  /** Threads that may lack messages from while the stream was cut. */
  torn: Set<string>;
  /** The threads opened last with their bots, the newest at the end. */
  opened: Map<string, string>;
}

export const emptyCore: EngineCore = {
  session: null,
  cloudSession: null,
  authPhase: 'loading',
  unreachable: false,
  loading: true,
  refreshing: false,
  inboxChanges: 0,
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
  codesToPassOn: [],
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
  outside: InnerContext['outside'],
  onAuthLost: (path: string) => void,
): InnerContext {
  const core = createStore<EngineCore>({
    ...emptyCore,
    reasoningStore: readReasoningStore(outside.tab),
    localQueue: readFollowUps(outside.tab),
    stoppedPartials: readPartials(outside.tab),
    notice: takeNotice(outside.tab),
  });
  let person = 0;

  const pieces = createPieces(outside.nextFrame, (events) => context.applyPieces(events));

  const context: InnerContext = {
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
    applyPieces() {},
    stopping: new Set(),
    turnsDuringLists: new Set(),
    changesDuringPages: new Set(),
    queuesTold: 0,
    torn: new Set(),
    opened: readOpened(outside),
  };
  return context;
}
