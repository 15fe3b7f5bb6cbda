import type { BotAppearance } from '../../engine/botLook';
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
  /** Begins to listen and to poll. */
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
  /** The engine looks for imports only for a client on its own computer; this one is elsewhere. */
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

/** None of these throws: each fills its field, or the error field beside it. */
export interface SettingsLoaders {
  loadConfig(): Promise<EngineConfig | null>;
  loadVoices(): Promise<SettingsValues['voices']>;
  loadMediaModels(): Promise<void>;
  loadUsage(from: string, to: string, groupBy: UsageGrouping): Promise<void>;
  /** `force` asks the engine to read the windows anew. */
  loadPlanUsage(force?: boolean): Promise<void>;
  loadCaps(): Promise<void>;
  loadMcpServers(): Promise<McpServer[] | null>;
  detectImports(): Promise<void>;
}

/** These reject with the failure of the engine call; the caller shows it. */
export interface SettingsActions {
  saveConfig(fields: object): Promise<EngineConfig>;
  saveProviderConfig(fields: object): Promise<EngineConfig>;
  saveCaps(caps: object): Promise<UsageCaps>;
  importSetup(skills: unknown, tools: unknown): Promise<unknown>;
  connectGrok(): Promise<void>;
  importGrokPart(part: 'history' | 'assets', botId: string, grokName: string): Promise<unknown>;
  importTeam(document: object): Promise<TeamImport>;
  /** The id is null when the engine does not tell it. */
  createBot(request: NewBotRequest): Promise<{ id: string | null }>;
}

/**
 * What the settings, models, voice, usage, connector and import screens read from the engine.
 * Read it with `useStore(wave, (state) => state.config)`; nothing loads until a screen asks.
 */
export interface SettingsStore
  extends ReadableStore<SettingsValues>,
    SettingsLoaders,
    SettingsActions {}

export interface WorkspaceValues {
  inbox: InboxItem[];
  inboxCount: number;
  /** How many answers nobody has seen yet; nothing for threads without any. */
  unreadByThread: Record<string, number>;
  inboxError: string | null;
  vault: VaultListing | null;
  vaultError: string | null;
  presets: BotPreset[];
  presetsError: string | null;
  /** Of the bot and thread last asked for. */
  skills: Skill[];
  skillsError: string | null;
  /** Of the bot last asked for. */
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

/** None of these throws: each fills its fields, or the error field beside them. */
export interface WorkspaceLoaders {
  loadInbox(): Promise<void>;
  loadVault(): Promise<void>;
  loadPresets(): Promise<void>;
  loadSkills(botId: string, threadId?: string): Promise<void>;
  loadLibrary(botId: string): Promise<void>;
  /** Resolves to whether the engine has answered, as `loadGithub` does. */
  loadEmail(): Promise<boolean>;
  /** `check` asks the engine to verify the sign-in now. */
  loadGithub(check?: boolean): Promise<boolean>;
  loadProfileData(): Promise<void>;
}

/** These reject with the failure of the engine call; the caller shows it. */
export interface WorkspaceActions {
  markInbox(itemId: string, action: InboxAction): Promise<void>;
  markAllInboxRead(): Promise<void>;
  addVaultSecret(fields: object): Promise<void>;
  updateVaultSecret(secretId: string, fields: object): Promise<void>;
  addVaultLogin(fields: object): Promise<void>;
  updateVaultLogin(loginId: string, fields: object): Promise<void>;
  /** Resolves to the provider keys that were switched off with the secret. */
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
 * The workspace data that no event carries: inbox, vault, skills, library, mail, GitHub and
 * profile. Read it with `useStore(wave2B, (state) => state.inbox)`.
 */
export interface WorkspaceStore
  extends ReadableStore<WorkspaceValues>,
    WorkspaceLoaders,
    WorkspaceActions {}
