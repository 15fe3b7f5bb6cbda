import type { BotAppearance } from '../../engine/botAppearance';
import type { EngineClient } from '../../engine/client/EngineClient';
import type { StepUpGrant } from '../../engine/client/requestCore';
import type { WorkSurface } from '../../engine/computerGuards';
import type { SendResult } from '../../engine/endpoints/sendMessage';
import type { EngineConfig, ProviderInstance } from '../../engine/records/providerTypes';
import type {
  ApprovalMode,
  Attachment,
  Bot,
  CloudAccountSession,
  ComputerRow,
  Message,
  ModelSelection,
  Routine,
  RoutineRun,
  Session,
  StreamPhase,
  Thread,
} from '../../engine/records/types';
import type {
  CodeToPassOn,
  ConnectedService,
  Device,
  SearchResult,
} from '../../engine/records/workspaceTypes';
import type { Store } from '../../engine/store';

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
export interface EngineDerived {
  bots: Bot[];
  archivedBots: Bot[];
  selectedBot: Bot | null;
  selectedTask: Thread | null;
  selectedMessagesAllSeq65: Message[];
  selectedLeafSeq65: string | null;
  selectedMessages: Message[];
  /** Whether `loadEarlier` can load more messages. */
  selectedHasEarlier: boolean;
  /**
   * True until the selected thread has loaded. An empty list of messages does not mean an empty
   * thread before that.
   */
  selectedLoading: boolean;
  liveActivity: string | undefined;
  selectedToolSteps: ToolStep[];
  selectedStream: LiveDraft[];
  selectedStoppedSeq65: StoppedPartial[];
  liveReasoningSeq65: ReasoningEntry | null;
  selectedQueued579: QueuedFollowUp[];
  /** Whether a message is being sent or the selected thread is running. */
  busy: boolean;
}

export type EngineValues = EngineCore & EngineDerived;

export interface EngineActions {
  checkSession(): Promise<boolean>;
  authLost577(): void;
  logout(): Promise<boolean>;
  cloudLogout(): Promise<boolean>;
  refreshAll(): Promise<void>;
  setNotice(text: string | null): void;

  selectThread(botId: string, threadId: string): void;
  refreshBots(): Promise<Bot[]>;
  openSearchResult(hit: Pick<SearchResult, 'botId' | 'threadId' | 'type'>): Promise<boolean>;
  mergeThreadSeq70(threadId: string, messages: Message[]): void;
  loadThread(botId: string, threadId: string, force?: boolean): Promise<boolean>;
  /** Loads the page before the oldest cached message. Resolves to whether there may be more. */
  loadEarlier(botId: string, threadId: string): Promise<boolean>;
  reloadThreadSeq81(botId: string, threadId: string): Promise<boolean>;
  loadSection(section: string): Promise<void>;
  refreshInstances(): Promise<ProviderInstance[] | null>;
  refreshSurfaceStatus(): Promise<boolean>;

  reasoningForSeq65(threadId: string, turnId: string | undefined): ReasoningEntry | null;

  sendMessage(
    text: string,
    sendId: string,
    attachments?: Attachment[],
    target?: SendTarget,
  ): Promise<SendResult>;
  clearSendError(): void;
  queueMessage579(
    text: string,
    sendId: string,
    attachments?: Attachment[],
    target?: SendTarget,
  ): Promise<SendResult>;
  steer579(item: QueuedFollowUp): Promise<'steered' | 'stop-and-send' | 'gone' | 'error'>;
  unqueue579(item: QueuedFollowUp): Promise<boolean>;
  stopTurn586(): Promise<boolean>;
  editAndResendSeq65(message: Message, text: string): Promise<boolean>;
  regenerateSeq65(message: Message): Promise<boolean>;
  switchBranchSeq65(messageId: string): Promise<boolean>;
  forkFromMessageSeq65(message: Message): Promise<boolean>;
  continueStoppedSeq65(): Promise<boolean>;

  saveSurface(
    botId: string,
    threadId: string,
    scope: SettingScope,
    surface: Surface,
    /** Whether the caller knows of a Mac that can be "this computer". */
    isMacOnline?: boolean,
  ): Promise<boolean>;
  saveApproval(
    botId: string,
    threadId: string,
    scope: SettingScope,
    mode: ApprovalMode | null,
    confirmLocalAuto?: boolean,
    /** The passkey confirmation that is required to give a bot more permissions. */
    grant?: StepUpGrant,
  ): Promise<boolean>;
  saveModel(botId: string, threadId: string, selection: ModelSelection): Promise<boolean>;
  saveAppearance(botId: string, appearance: BotAppearance): Promise<boolean>;
  archiveBot676(botId: string): Promise<void>;
  restoreBot676(botId: string): Promise<void>;
  deleteBotPermanently677(botId: string, confirmName: string): Promise<void>;
  toggleRoutine(routine: Routine): Promise<void>;
  runRoutine(routine: Routine): Promise<void>;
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
