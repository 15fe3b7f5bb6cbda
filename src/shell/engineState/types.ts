import type { EngineClient } from '../../engine/client/EngineClient';
import type { WorkSurface } from '../../engine/computerGuards';
import type { EngineConfig, ProviderInstance } from '../../engine/records/providerTypes';
import type {
  Attachment,
  Bot,
  CloudAccountSession,
  ComputerRow,
  Message,
  Routine,
  RoutineRun,
  Session,
  StreamPhase,
} from '../../engine/records/types';
import type { CodeToPassOn, ConnectedService, Device } from '../../engine/records/workspaceTypes';
import type { Store } from '../../engine/store';
import type { createDerive } from './derivedState';
import type { LazyActions } from './lazyEngineState';
import type { createRefreshAction } from './refreshAll';
import type { SessionActions } from './session/session';
import type { createBotListActions } from './threads/botList';
import type { createThreadActions } from './threads/threadActions';

export type AuthPhase = 'loading' | 'pairing' | 'cloud_cabinet' | 'connected' | 'offline';
export type Surface = WorkSurface;
export type SettingScope = 'bot' | 'thread';

export interface Selection {
  botId: string;
  threadId: string;
}

export interface ToolStep {
  id: string;
  title: string;
  status: 'running' | 'success' | 'error' | 'cancelled';
  detail?: string;
  startedAt: number;
  endedAt?: number;
}

export interface LiveDraft {
  key: string;
  itemId?: string;
  turnId?: string;
  /** `streamsSeq70` holds the text as the engine sent it, `selectedStream` the text for display. */
  text: string;
  done: boolean;
}

export interface ReasoningEntry {
  text: string;
  startedAt: number;
  endedAt?: number;
}

export interface StoppedPartial {
  id: string;
  threadId: string;
  turnId?: string;
  text: string;
  at: number;
  /**
   * The last message of the thread when the answer was stopped. The stopped answer appears below
   * it.
   */
  afterId?: string;
  /** The key of the draft that was stopped. */
  draftKey?: string;
  /** The user has asked the bot to continue the answer. */
  isContinued?: boolean;
}

export interface QueuedFollowUp {
  queueId: string;
  text: string;
  threadId: string;
  botId: string;
  where: 'engine' | 'local';
  sendId?: string;
  /** The message that this one replies to, set when it was written. */
  replyToId?: string;
  why?: string;
  attachments?: Attachment[];
  /** Why the engine has rejected the message for good. The user has to edit or remove it. */
  refusal?: string;
}

export interface SurfaceStatus {
  browserReady: boolean;
  browserVersion?: string;
  computers: ComputerRow[];
  checkedAt: number;
  config: EngineConfig | null;
  configError: string | null;
  computersError: string | null;
}

/**
 * The destination of a message. It is read when the user submits, so that a later change of
 * thread does not redirect the message.
 */
export interface SendTarget extends Selection {
  replyToId?: string | null;
}

/** The state that the parts of the engine state share. Each member is changed by one part only. */
export interface EngineCore {
  session: Session | null;
  cloudSession: CloudAccountSession | null;
  authPhase: AuthPhase;
  unreachable: boolean;
  loading: boolean;
  refreshing: boolean;

  allBots: Bot[];
  selection: Selection | null;
  coreError: string | null;
  threadsSeq70: Record<string, Message[]>;
  activeLeafByThread: Record<string, string | null>;
  /** Whether the engine has older messages than the cached ones. */
  hasEarlierByThread: Record<string, boolean>;

  routines: Routine[];
  runs: RoutineRun[];
  instances: ProviderInstance[];
  devices: Device[];
  codesToPassOn: CodeToPassOn[];
  connections: ConnectedService[];
  surfaceStatus: SurfaceStatus | null;
  sectionErrors: Record<string, string>;
  /** The sections whose values the engine has sent. Until then, their lists are empty. */
  loadedSections: Record<string, boolean>;

  /**
   * Incremented when the inbox changes: a bot asks for something, the user has responded, or an
   * answer arrives or is read.
   */
  inboxChanges: number;

  livePhase: StreamPhase;
  liveRetry: number;
  liveBusySeq70: Record<string, boolean>;
  liveActivityByThread: Record<string, string>;
  toolStepsByThread: Record<string, ToolStep[]>;
  streamsSeq70: Record<string, LiveDraft[]>;
  reasoningStore: Record<string, ReasoningEntry>;
  stoppedPartials: StoppedPartial[];

  sending: boolean;
  sendError: string | null;
  sendErrorRaw: string | null;
  engineQueues: Record<string, QueuedFollowUp[]>;
  localQueue: QueuedFollowUp[];
  engineSteers579: boolean | null;

  archiveBusy676: string | null;
  routineBusy: string | null;
  notice: string | null;
}

/**
 * Values that are derived from the core. They are computed once per change, so that hooks get
 * stable objects.
 */
export type EngineDerived = ReturnType<ReturnType<typeof createDerive>>;

export type EngineValues = EngineCore & EngineDerived;

/**
 * The actions of the engine state. Their types come from the code, so "go to definition" leads
 * there.
 */
export interface EngineActions
  extends LazyActions,
    SessionActions,
    ReturnType<typeof createRefreshAction>,
    ReturnType<typeof createBotListActions>,
    ReturnType<typeof createThreadActions> {
  clearSendError(): void;
  setNotice(text: string | null): void;
  reasoningForSeq65(threadId: string, turnId: string | undefined): ReasoningEntry | null;
}

/**
 * The single store of what the client knows from the engine. Screens read it with
 * `useStore(engine, (state) => state.bots)` and change it through its actions.
 */
export interface EngineState extends EngineActions {
  api: EngineClient;
  loopbackEngine: boolean;
  get(): EngineValues;
  subscribe(listener: () => void): () => void;
}

/** The objects that the files of the engine state share. */
export interface EngineContext {
  api: EngineClient;
  core: Store<EngineCore>;
  /** The actions of all files. They are set before the first of them can be called. */
  actions: EngineActions;
  now(): number;
}
