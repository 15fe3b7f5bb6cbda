import type { BotAppearance } from '../../engine/botAppearance';
import type { MediaModel, VideoModel, Voice } from '../../engine/endpoints/media';
import type { GrokConnector, GrokLook, SetupDetection } from '../../engine/endpoints/setupImport';
import type { TeamImport } from '../../engine/endpoints/team';
import type {
  EngineConfig,
  PlanUsage,
  UsageCaps,
  UsageGrouping,
  UsageReport,
} from '../../engine/records/providerTypes';
import type {
  BotPreset,
  EmailState,
  GithubState,
  InboxAction,
  InboxItem,
  LibraryListing,
  McpServer,
  PublishedApp,
  Skill,
  SkillBurger,
  TeamMap,
  VaultListing,
} from '../../engine/records/workspaceTypes';

interface ReadableStore<Values> {
  get(): Values;
  subscribe(listener: () => void): () => void;
  /** Starts listening and polling. */
  start(): void;
  stop(): void;
}

export interface SettingsValues {
  config: EngineConfig | null;
  configError: string | null;
  voices: Voice[];
  voicesError: string | null;
  mediaModels: MediaModel[];
  videoModels656: VideoModel[];
  mediaError: string | null;
  usage: UsageReport | null;
  usageError: string | null;
  usageLoading: boolean;
  planUsage: PlanUsage | null;
  planError: string | null;
  planLoading: boolean;
  caps: UsageCaps | null;
  capsError: string | null;
  mcpServers: McpServer[];
  mcpError: string | null;
  mcpLoading: boolean;
  detection: SetupDetection | null;
  grok: GrokLook | null;
  connector: GrokConnector | null;
  importError: string | null;
  grokError: string | null;
  importLoading: boolean;
  /**
   * Whether this client runs on another computer than the engine. The engine only finds imports
   * for a client on its own computer.
   */
  webOnly: boolean;
}

export interface NewBotRequest {
  name: string;
  title?: string;
  description?: string;
  presetId?: string;
  appearance?: BotAppearance;
  [field: string]: unknown;
}

/** These functions never reject. Each sets its field, or the error field beside it. */
export interface SettingsLoaders {
  loadConfig(): Promise<EngineConfig | null>;
  loadVoices(): Promise<SettingsValues['voices']>;
  loadMediaModels(): Promise<void>;
  loadUsage(from: string, to: string, groupBy: UsageGrouping): Promise<void>;
  /** `force` makes the engine read the usage limits again. */
  loadPlanUsage(force?: boolean): Promise<void>;
  loadCaps(): Promise<void>;
  loadMcpServers(): Promise<McpServer[] | null>;
  detectImports(): Promise<void>;
}

/** These functions reject if the request fails, and the caller shows the error. */
export interface SettingsActions {
  saveConfig(fields: object): Promise<EngineConfig>;
  saveProviderConfig(fields: object): Promise<EngineConfig>;
  saveCaps(caps: object): Promise<UsageCaps>;
  importSetup(skills: unknown, tools: unknown): Promise<unknown>;
  connectGrok(): Promise<void>;
  importGrokPart(part: 'history' | 'assets', botId: string, grokName: string): Promise<unknown>;
  importTeam(document: object): Promise<TeamImport>;
  /** The id is null if the engine does not return it. */
  createBot(request: NewBotRequest): Promise<{ id: string | null }>;
}

/**
 * What the screens for settings, models, voice, usage, connectors and imports read from the
 * engine. Read it with `useStore(settingsStore, (state) => state.config)`. Nothing loads until a
 * screen asks for it.
 */
export interface SettingsStore
  extends ReadableStore<SettingsValues>,
    SettingsLoaders,
    SettingsActions {}

export interface WorkspaceValues {
  inbox: InboxItem[];
  inboxCount: number;
  /** The number of unread answers by thread. Threads without unread answers are missing. */
  unreadByThread: Record<string, number>;
  inboxError: string | null;
  vault: VaultListing | null;
  vaultError: string | null;
  presets: BotPreset[];
  presetsError: string | null;
  /** The skills of the bot and thread that were requested last. */
  skills: Skill[];
  skillsError: string | null;
  /** The library of the bot that was requested last. */
  library: LibraryListing | null;
  libraryError: string | null;
  storage: { usedBytes: number; maxBytes: number } | null;
  email: EmailState | null;
  emailError: string | null;
  github: GithubState | null;
  githubError: string | null;
  teamMap: TeamMap | null;
  publishedApps: PublishedApp[];
  skillBurgers: SkillBurger[];
  profileError: string | null;
}

/** These functions never reject. Each sets its fields, or the error field beside them. */
export interface WorkspaceLoaders {
  loadInbox(): Promise<void>;
  loadVault(): Promise<void>;
  loadPresets(): Promise<void>;
  loadSkills(botId: string, threadId?: string): Promise<void>;
  loadLibrary(botId: string): Promise<void>;
  /** Resolves to whether the engine has responded, like `loadGithub`. */
  loadEmail(): Promise<boolean>;
  /** `check` makes the engine verify the sign-in now. */
  loadGithub(check?: boolean): Promise<boolean>;
  loadProfileData(): Promise<void>;
}

/** These functions reject if the request fails, and the caller shows the error. */
export interface WorkspaceActions {
  markInbox(itemId: string, action: InboxAction): Promise<void>;
  markAllInboxRead(): Promise<void>;
  addVaultSecret(fields: object): Promise<void>;
  updateVaultSecret(secretId: string, fields: object): Promise<void>;
  addVaultLogin(fields: object): Promise<void>;
  updateVaultLogin(loginId: string, fields: object): Promise<void>;
  /** Resolves to the provider keys that were disabled together with the secret. */
  deleteVaultSecret(secretId: string): Promise<{ keysOff: string[] }>;
  deleteVaultLogin(loginId: string): Promise<{ keysOff: string[] }>;
  setSkillEnabled(botId: string, name: string, enabled: boolean, threadId?: string): Promise<void>;
  addEmailAccount(fields: object): Promise<void>;
  testEmail(address: string): Promise<void>;
  startGithub(): Promise<void>;
  githubToken(token: string): Promise<void>;
  cancelGithub(): Promise<void>;
  signOutGithub(): Promise<void>;
}

/**
 * The workspace data that no event contains: inbox, vault, skills, library, mail, GitHub and
 * profile. Read it with `useStore(workspaceStore, (state) => state.inbox)`.
 */
export interface WorkspaceStore
  extends ReadableStore<WorkspaceValues>,
    WorkspaceLoaders,
    WorkspaceActions {}
