import type { Bot, Message, RuntimeEvent, StreamFrame } from '../../engine/records/types';
import { createStore, type Store } from '../../engine/store';
import type { DeferredEnvironment, EngineEnvironment } from './environment';
import type { RoutineFrame } from './live/applyRoutineFrame';
import { createDeltaBuffer } from './live/deltaBuffer';
import { readReasoningStore } from './live/reasoning';
import { readStoppedPartials } from './live/stoppedAnswers';
import { consumeReloadNotice } from './reloadNotice';
import { readFollowUps } from './sending/followUpStorage';
import { readOpenThreads } from './threads/openThreadStorage';
import type { EngineActions, EngineContext, EngineCore } from './types';

/** What the event stream has reported while a bot list was loading. */
export interface BotListChanges {
  /** The threads whose turn has started (true) or ended (false). */
  turns: Map<string, boolean>;
  bots: Extract<StreamFrame, { type: 'bot' }>[];
  messages: Map<string, Message>;
  /** The last follow-up queues that the engine has sent. */
  queues?: unknown;
}

/** The objects that the files in this folder share, in addition to those of `EngineContext`. */
export interface InnerContext extends EngineContext {
  environment: EngineEnvironment & Partial<DeferredEnvironment>;
  /**
   * Returns the store for asynchronous work. Its writes are ignored after a sign-out, so that a
   * late response cannot show one person's data to the next.
   */
  getSessionCore(): Store<EngineCore>;
  /** Resets the store for the next person, except for the values in `kept`. */
  resetCore(kept: Partial<EngineCore>): void;
  deltaBuffer: ReturnType<typeof createDeltaBuffer>;
  /** Adds streamed text to the answers. The live feed sets this function when it is created. */
  applyDeltas(deltas: RuntimeEvent[]): void;
  stoppingThreads: Set<string>;
  /** For each bot list that is loading: what has changed meanwhile. */
  changesDuringBotLoads: Set<BotListChanges>;
  /** For each list of routines that is loading: what has changed meanwhile. */
  changesDuringRoutineLoads: Set<RoutineFrame[]>;
  /** For each page of messages that is loading: the messages that have changed meanwhile, by id. */
  changesDuringPageLoads: Set<Map<string, Message>>;
  /**
   * The threads that are switching to another version of a message, with the last message of that
   * version.
   */
  switchingThreads: Map<string, string>;
  /** Counts how often the engine has sent its follow-up queues. */
  engineQueueUpdates: number;
  /** Threads that may lack messages, because the event stream was interrupted. */
  threadsWithGaps: Set<string>;
  /** The bot list that was requested together with the first session check. */
  earlyBots: Promise<Bot[]> | null;
  /** The recently opened threads with their bot ids, the newest last. */
  recentThreads: Map<string, string>;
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
  loadedSections: {},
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
  environment: InnerContext['environment'],
  onAuthLost: (path: string) => void,
): InnerContext {
  const core = createStore<EngineCore>({
    ...emptyCore,
    reasoningStore: readReasoningStore(environment.tab),
    localQueue: readFollowUps(environment.tab),
    stoppedPartials: readStoppedPartials(environment.tab),
    notice: consumeReloadNotice(environment.tab),
  });
  let personNumber = 0;

  const deltaBuffer = createDeltaBuffer(environment.nextFrame, (events) =>
    context.applyDeltas(events),
  );

  const context: InnerContext = {
    api: environment.createClient(onAuthLost),
    core,
    actions: {} as EngineActions,
    now: environment.now,
    environment,
    getSessionCore() {
      const startNumber = personNumber;
      return {
        ...core,
        set: (change) => {
          if (startNumber === personNumber) core.set(change);
        },
      };
    },
    resetCore(kept) {
      deltaBuffer.flush();
      personNumber += 1;
      core.set({ ...emptyCore, ...kept });
    },
    deltaBuffer,
    applyDeltas() {},
    stoppingThreads: new Set(),
    changesDuringBotLoads: new Set(),
    changesDuringRoutineLoads: new Set(),
    changesDuringPageLoads: new Set(),
    switchingThreads: new Map(),
    engineQueueUpdates: 0,
    threadsWithGaps: new Set(),
    earlyBots: null,
    recentThreads: readOpenThreads(environment),
  };
  return context;
}
