import type { Message, ModelSelection } from './types';

export interface Device {
  id: string;
  label: string;
  scopes: string[];
  lastSeenAt: number;
  expiresAt: number;
  current: boolean;
  os?: string;
  platform?: string;
  browser?: string;
  ip?: string;
  city?: string;
  /** The device has not been marked as trusted yet. */
  isNew?: true;
  /** The code that the user compares before trusting the device. */
  pairingCode?: string;
  /** Null: not trusted yet. Absent: the engine does not store this. */
  trustedAt?: number | null;
}

/**
 * A sign-in code that the owner of the engine has to forward, because the engine cannot send
 * mail.
 */
export interface CodeToPassOn {
  id: string;
  email: string;
  code: string;
}

export interface PairingOptions {
  scopes?: string[];
  label?: string;
  ttlMs?: number;
}

export interface PairingCode {
  id: string;
  code: string;
  expiresAt: number;
  url: string | null;
  inviteUrl: string | null;
  tolvaConnectUrl: string | null;
}

export interface ConnectedService {
  id: string;
  name: string;
  connected: boolean;
  pending: boolean;
  status?: string;
}

export interface McpServer {
  /** The name of the server in the engine. All requests about the server use it. */
  id: string;
  /** The name of the server as people see it. */
  name: string;
  enabled: boolean;
  scope: 'person' | 'team';
  hasApps: boolean;
  oauthClientId?: string;
  oauthClientSecretConfigured?: boolean;
  authState?: string;
  healthStatus?: string;
}

export interface BotMcpServer {
  /** The name of the server in the engine; `name` is the label. */
  id: string;
  name: string;
  on: boolean;
}

export interface McpServerSaved {
  ok: boolean;
  id: string;
  name: string;
  enabled: boolean;
}

export interface McpServerTest {
  ok: boolean;
  toolsCount?: number;
  error?: string;
}

export interface McpSignIn {
  flowId?: string;
  authorizationUrl?: string;
}

export interface MintManifestResult {
  ok: boolean;
  manifestPath: string;
  manifestSha256: string;
  credHost: string;
  allowedRoot: string;
  runnerPath: string;
}

export interface MintDesktopResult extends MintManifestResult {
  command: string;
  args: string[];
  env: Record<string, string> | null;
}

export type BotBinding = 'all' | string[];

export interface VaultSecret {
  id: string;
  name: string;
  bots: BotBinding;
  source?: string;
  createdAt?: number;
  updatedAt?: number;
  lastUsedAt?: number;
}

export interface VaultLogin {
  id: string;
  site: string;
  bots: BotBinding;
  source?: string;
  exactHost?: boolean;
  updatedAt?: number;
  lastUsedAt?: number;
}

export interface VaultManager {
  id: 'onePassword' | 'bitwarden' | 'bitwardenSecrets';
  connected: boolean;
}

export interface VaultListing {
  secrets: VaultSecret[];
  logins: VaultLogin[];
  managers: VaultManager[];
}

export type SearchResultType = 'bot' | 'thread' | 'message' | 'memory' | 'skill';

export interface SearchResult {
  id: string;
  type: SearchResultType;
  botId: string;
  botName: string;
  title: string;
  snippet: string;
  threadId?: string;
  threadTitle?: string;
  /** Set if the message is in a room and not in a thread of a bot. */
  roomId?: string;
  messageId?: string;
  memoryPath?: string;
  role?: 'bot' | 'user';
  isCron: boolean;
  isPinned: boolean;
  isMainThread: boolean;
  /** The chat is archived and has to be restored before it can be opened. */
  isPutAway?: boolean;
  source: 'fts';
  updatedAt: number;
  score: number;
}

export interface SearchPage {
  results: SearchResult[];
  totalReturned: number;
  tookMs: number;
  /** The value for `after` in the next search, if there may be more messages. */
  next?: string;
}

export interface SearchOptions {
  scope?: string;
  excludeCron?: boolean;
  limit?: number;
  botId?: string;
  threadId?: string;
  /** Continues an earlier search. The result contains only messages. */
  after?: string;
}

export interface SearchStats {
  counts: {
    bots: number;
    threads: number;
    cronThreads: number;
    humanThreads: number;
    messages: number;
    memory: number;
    total: number;
  };
  lastSyncedAt: number;
  lastSyncDurationMs: number;
  indexBytes: number;
}

export interface LibraryItem {
  id: string;
  name: string;
  /** Empty if the item has only a URL. */
  path: string;
  kind: 'page' | 'app' | 'file' | 'image';
  mime?: string;
  threadId?: string;
  messageId?: string;
  bytes?: number;
  modifiedAt?: number;
  url?: string;
  botId?: string;
  botName?: string;
  threadTitle?: string;
}

export interface LibraryListing {
  pages: LibraryItem[];
  apps: LibraryItem[];
  files: LibraryItem[];
  folderFiles: LibraryItem[];
}

export interface BotPreset {
  id: string;
  name: string;
  title: string;
  description: string;
  color?: string;
  modelSelection?: ModelSelection;
}

export interface Skill {
  name: string;
  description: string;
  enabled: boolean;
  source?: string;
  path?: string;
  warnings: string[];
  staged?: true;
  /** The skill comes from the library that all bots share. */
  shared?: true;
}

export interface SkillBurger {
  name: string;
  summary: string;
  canChange: boolean;
  /** The bot does not use the skill. */
  isOff?: boolean;
  sha256?: string;
  botId?: string;
  updatedAt?: number;
}

export interface InboxItem {
  id: string;
  kind: string;
  title: string;
  text: string;
  at: number;
  read: boolean;
  done: boolean;
  origin?: { botId: string; threadId: string; messageId?: string };
  /** Set if the item is from a room and not from a thread of a bot. */
  room?: { id: string; title: string; messageId: string; tab: string };
  /**
   * What the user has to approve or refuse: a request for access, or an action of a bot, which does
   * not continue without an answer.
   */
  waitsFor?: 'access' | 'approval';
  /** Set if the user has not read the reminder yet. Names the chat in which it stands. */
  reminder?: { threadId: string; messageId: string; text: string };
  /** The item in the form of a chat message. */
  message?: Message;
}

export type InboxAction = 'read' | 'unread' | 'done';

export interface EmailAccount {
  address: string;
  state: string;
  incoming?: string;
  outgoing?: string;
  error?: string;
}

export interface EmailState {
  state: string;
  accounts: EmailAccount[];
}

export interface GithubState {
  state: string;
  connected: boolean;
  login?: string;
  installing?: true;
  userCode?: string;
  verificationUrl?: string;
  error?: string;
}

export interface BackupJob {
  state: 'ready' | 'failed' | 'running';
  id?: string;
  filename?: string;
  expiresInMs?: number;
  error?: string;
}

export interface TeamMapEntry {
  id: string;
  label: string;
  from?: string;
  to?: string;
  botId?: string;
  threadId?: string;
  at?: number;
}

export interface TeamMap {
  collaborations: TeamMapEntry[];
  queued: TeamMapEntry[];
  running: TeamMapEntry[];
}

export interface PublishedApp {
  id: string;
  url: string;
  name: string;
  botId?: string;
  updatedAt?: number;
}
