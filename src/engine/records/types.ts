import type { Lease } from './lease';

export type ApprovalMode = 'ask' | 'edits' | 'auto' | 'full' | 'custom';
export type ComputerKind = 'local' | 'browser' | 'vm' | 'cloud' | 'off';
export type ThreadSurface = 'local' | 'browser' | 'vm' | 'cloud';

export interface ModelSelection {
  instanceId: string;
  model: string;
  effort?: string;
  variant?: string;
}

export interface Attachment {
  kind: 'image' | 'file';
  name: string;
  path: string;
  mime?: string;
}

export interface Reaction {
  emoji: string;
  by: string;
  name?: string;
  at?: number;
}

export type ChangeKind =
  | 'routineRequest'
  | 'webhookRequest'
  | 'appTriggerRequest'
  | 'waitRequest'
  | 'profileRequest'
  | 'modelRequest'
  | 'skillRequest'
  | 'teamMemoryRequest'
  | 'teamSetupRequest'
  | 'appSettingRequest';

export interface MessageCard {
  title: string;
  subtitle: string;
  options: string[];
  requestId?: string;
  requestType?: 'permission' | 'question';
  questionRequest?: true;
  tool?: string;
  answered?: string;
  answeredText?: string;
  /** For how long the user has allowed the action. */
  allowedFor?: string;
  allowKey?: string;
  /** What the bot may do once `allowKey` is allowed, as the end of the sentence "It may …". */
  allowScope?: string;
  dismissed?: true;
  expired?: true;
  stopped?: true;
  autoApplied?: true;
  undone?: true;
  allowSession?: true;
  changeKind?: ChangeKind;
}

export interface WidgetNode {
  ref?: string;
  type: string;
  props: Record<string, unknown>;
  children: WidgetNode[];
}

export interface WidgetEnvelope {
  root: WidgetNode;
  rev?: number;
  settled?: true;
  /** A record of what the user has sent, by field. */
  answers?: unknown;
}

export interface HtmlArtifact {
  html: string;
  title?: string;
  height?: number;
}

export interface SecretRequest {
  target: string;
  title?: string;
  description?: string;
  placeholder?: string;
  address?: string;
  provider?: string;
  saved?: true;
  savedAt?: number;
  provided?: true;
  dismissed?: true;
  superseded?: true;
  stopped?: true;
  resumed?: true;
  delivery?: 'ref' | 'file' | 'email';
  state?: string;
}

export interface SignInRequest {
  provider?: string;
  title?: string;
  instruction?: string;
  kind?: string;
  done?: true;
  cancelled?: true;
  expired?: true;
  superseded?: true;
  stopped?: true;
  answeredInChat?: true;
  state?: string;
}

export interface Handoff {
  id: string;
  state: 'claimed' | 'working' | 'waiting' | 'done' | 'failed';
  waitingOn?: { kind: 'bot' | 'person'; name?: string };
  why?: string;
  at?: number;
}

export interface TurnDigest {
  durationMs: number;
  toolCalls?: number;
  tools: { name: string; count: number }[];
  toolsDropped?: number;
  files?: { changed: string[]; added: string[]; deleted: string[]; truncated?: number };
  memory?: { path: string; kind: 'created' | 'updated' | 'deleted' }[];
  threadId?: string;
  turnId?: string;
  at?: number;
}

export interface Message {
  id: string;
  role: 'user' | 'bot';
  kind: string;
  text: string;
  /**
   * The text exactly as the engine sent it, if `text` differs. Edits and repeated questions have
   * to send this text, because it contains the attachment tags.
   */
  rawText?: string;
  at: number;
  sendId?: string;
  itemId?: string;
  turnId?: string;
  replyToId?: string;
  /**
   * The id of the previous message in a conversation with branches. Null for its first message.
   * Missing if the conversation has no branches.
   */
  parentId?: string | null;
  helperIntro?: true;
  fromName?: string;
  card?: MessageCard;
  attachments?: Attachment[];
  widget?: WidgetEnvelope;
  html?: HtmlArtifact;
  secret?: SecretRequest;
  signIn?: SignInRequest;
  activity?: { name: string; failed: boolean };
  turnTerminal?: true;
  /** The answer was interrupted. The text says why. */
  hasFailed?: true;
  /** The turn did not start, because a spending cap was reached. */
  stoppedByCap?: true;
  /** Error code that explains why the lent bot was not available. */
  loanCode?: string;
  turnCompletedAt?: number;
  digest?: TurnDigest;
  reactions?: Reaction[];
  automation?: true;
  /** The thread of the run that has left this reminder. */
  runThreadId?: string;
  reasoning?: string;
  handoff?: Handoff;
  threadRef?: { botId: string; threadId: string; title: string };
  comm?: { groupId: string; threadId?: string; withBotId: string; withName: string };
  roomRequest?: { id: string; phase: 'request' | 'result' };
  tool?: { name: string; label?: string; ok?: boolean; output?: string; summary?: string };
}

export interface Thread {
  threadId: string;
  projectId?: string;
  title: string;
  createdAt: number;
  updatedAt?: number;
  archivedAt?: number;
  /** The assistant that an imported chat comes from. Such chats are read-only. */
  importedFrom?: string;
  busy: boolean;
  activity?: string;
  modelSelection?: ModelSelection;
  surface?: ThreadSurface;
  surfaceSource?: 'user' | 'auto';
  approvalMode?: ApprovalMode;
  autoApprove?: boolean;
  cwd?: string;
  pinned?: true;
  automation?: true;
  waiting?: true;
  waitingForTeammates?: true;
  turnStartedAt?: number;
  handoff?: Handoff;
}

/** The partial text of a bot that was stopped. */
export interface StoppedAnswer {
  turnId: string;
  text: string;
  at: number;
  /** The partial text is shown below this message. */
  afterId: string;
}

export interface MessagePage {
  messages: Message[];
  stopped?: StoppedAnswer[];
  hasMore: boolean;
  activeLeafId: string | null;
}

export interface BotVoice {
  speakReplies: boolean;
  voiceNotes: boolean;
  voicePlaybackRate: number | null;
  voiceNoteEveryReply: boolean | null;
  liveOverride: { provider: 'openai' } | { provider: 'fish'; fishAgentId?: string } | null;
}

export interface Bot {
  id: string;
  threadId: string;
  /** The lease, if another user shares this bot. Null if the bot is no longer shared. */
  shared?: Lease | null;
  /** The last request for more usage of a lent bot, if the owner has refused it. */
  refusedRequest?: string;
  projects?: { id: string; name: string; emoji: string }[];
  name: string;
  /**
   * The name as the engine stores it, if `name` differs. To delete the bot, the user has to type
   * this name.
   */
  rawName?: string;
  description: string;
  isDefault: boolean;
  mainThreadId?: string;
  tasks: Thread[];
  messages: Message[];
  hasMore: boolean;
  busy: boolean;
  activity?: string;
  waitingForTeammates?: true;
  turnStartedAt?: number;
  color?: string;
  modelSelection?: ModelSelection;
  legacyEngineSeq81?: string;
  legacyModelSeq81?: string;
  fallback: ModelSelection[];
  liveVoice?: string;
  voice656: BotVoice;
  computer?: ComputerKind;
  browser?: boolean;
  toolsOff?: string[];
  /** Null: all servers. A list: only these servers. Absent: the engine sent no value. */
  mcpServers?: string[] | null;
  approvalMode?: ApprovalMode;
  autoApprove?: boolean;
  approvalGrant?: { threadOnly?: true; threadId?: string } | null;
  cwd?: string;
  threadCounts?: {
    open: number;
    settled: number;
    archived: number;
    runs: number;
    settledMore: number;
  };
  hidden?: true;
  chiefOfStaff?: true;
  movedAway?: true;
}

export interface Routine {
  id: string;
  name: string;
  prompt: string;
  botId: string;
  enabled: boolean;
  schedule: Record<string, unknown>;
  nextRunAt: number | null;
  updatedAt: number;
  /** The time zone of a daily or weekly schedule. */
  timeZone?: string;
  heldFor?: string;
}

export interface RoutineRun {
  id: string;
  routineId: string;
  routineName: string;
  status: string;
  scheduledFor: number;
  startedAt?: number;
  finishedAt?: number;
  output?: string;
  error?: string;
  attention?: string;
  botId?: string;
  threadId?: string;
}

export interface ComputerRow {
  botId: string;
  threadId?: string;
  kind: 'auto' | 'vps' | ComputerKind;
  autoKind?: 'vps' | ComputerKind;
  computerId: string | null;
  name: string | null;
  state: 'ready' | 'asleep' | 'starting' | 'unreachable' | 'none' | 'unknown';
  stateAt: number | null;
  connected?: boolean;
  actionTitle?: string;
  actionDetail?: string;
}

export type TenantStatus = 'ready' | 'provisioning' | 'pending_os3' | 'error' | 'revoked' | 'none';

interface OpenSession {
  scopes: string[];
  /** The name that other people see. The owner of the engine may not have set one yet. */
  name?: string;
  /** Without a mail server, the engine writes sign-in codes to its log. */
  codesInLog?: true;
}

export type Session =
  | ({ kind: 'loopback'; trust?: string } & OpenSession)
  | ({
      kind: 'session';
      id: string;
      label: string;
      expiresAt: number;
      /** An id that stays the same at every sign-in, even if the user or the device is renamed. */
      person?: string;
    } & OpenSession)
  | CloudAccountSession
  | { kind: 'anonymous' };

export interface CloudAccountSession {
  kind: 'cloud_account';
  id: string | null;
  accountId: string | null;
  emailMasked: string | null;
  tier: string | null;
  inviteEntitled: boolean;
  passkeyCount: number;
  totpEnabled: boolean;
  tenantStatus: TenantStatus;
}

export interface RuntimeEvent {
  eventId: string;
  type: string;
  threadId: string;
  turnId?: string;
  itemId?: string;
  delta?: string;
  text?: string;
  streamKind?: string;
  itemType?: string;
  title?: string;
  terminal?: true;
  status?: 'running' | 'success' | 'error' | 'cancelled';
  detail?: string;
  startedAt: number;
  endedAt?: number;
}

export type StreamFrame =
  | {
      type: 'hello';
      cursor: string;
      resumed: boolean;
      /** The session that receives the events; null for the owner on the engine's own computer. */
      session?: string | null;
    }
  | { type: 'ping' }
  | {
      type: 'message';
      threadId: string;
      message: Message;
      patch: boolean;
      /**
       * True if the engine has changed more than this message, so that the whole thread has to be
       * loaded again.
       */
      reread?: boolean;
    }
  | { type: 'bot'; bot: Bot; tasksPartial: boolean }
  | { type: 'routine'; routine: Routine }
  | { type: 'routine.deleted'; routineId: string }
  | { type: 'routine.run'; run: RoutineRun }
  | { type: 'runtime'; event: RuntimeEvent }
  | { type: 'queued'; queues: unknown }
  | { type: 'inbox' }
  | { type: 'other'; kind: string };

export type StreamPhase = 'opening' | 'open' | 'retrying' | 'offline' | 'hidden' | 'closed';
