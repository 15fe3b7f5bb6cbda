import type { BotAppearance } from '../../engine/botLook';
import type { EngineClient } from '../../engine/client/EngineClient';
import type {
  EngineConfig,
  PlanUsage,
  UsageCaps,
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
import type { settingsOperations, workspaceOperations } from './operations';

/** What a call of the engine client resolves to. */
export type Answer<Name extends keyof EngineClient> = EngineClient[Name] extends (
  ...args: never[]
) => infer Result
  ? Awaited<Result>
  : never;

type Arguments<Name extends keyof EngineClient> = EngineClient[Name] extends (
  ...args: infer Args
) => unknown
  ? Args
  : never;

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
  voices: Answer<'getVoices'>;
  voicesError: string | null;
  mediaModels: Answer<'getMediaCatalog656'>['images'];
  videoModels656: Answer<'getMediaCatalog656'>['videos'];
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
  detection: Answer<'getSetupDetection'> | null;
  grok: Answer<'getGrokLook'> | null;
  connector: Answer<'getGrokConnector'> | null;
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
  loadUsage(...range: Arguments<'getUsage'>): Promise<void>;
  /** `force` asks the engine to read the windows anew. */
  loadPlanUsage(force?: boolean): Promise<void>;
  loadCaps(): Promise<void>;
  loadMcpServers(): Promise<McpServer[] | null>;
  detectImports(): Promise<void>;
}

/** These reject with the failure of the engine call; the caller shows it. */
export interface SettingsActions {
  saveConfig(...change: Arguments<'patchConfig'>): Promise<EngineConfig>;
  saveProviderConfig(...keys: Arguments<'putConfig'>): Promise<EngineConfig>;
  saveCaps(...caps: Arguments<'saveUsageCaps'>): Promise<UsageCaps>;
  importSetup: EngineClient['importSetup'];
  connectGrok(): Promise<void>;
  importGrokPart: EngineClient['importGrokPart'];
  importTeam: EngineClient['importTeam'];
  /** The id is null when the engine does not tell it. */
  createBot(request: NewBotRequest): Promise<{ id: string | null }>;
}

/** The engine client's calls that the settings screens make directly. */
export interface SettingsOperations
  extends Pick<EngineClient, (typeof settingsOperations)[number]> {
  addServer: EngineClient['addOpenAICompatible'];
  registerMcpServer: EngineClient['createMcpServer'];
  setMcpServerEnabled: EngineClient['patchMcpServerEnabled'];
  loadVaultSecretsMetadata: EngineClient['getVaultSecretsMetadata'];
}

/**
 * What the settings, models, voice, usage, connector and import screens read from the engine.
 * Read it with `useStore(wave, (state) => state.config)`; nothing loads until a screen asks.
 */
export interface SettingsStore
  extends ReadableStore<SettingsValues>,
    SettingsLoaders,
    SettingsActions,
    SettingsOperations {
  api656: EngineClient;
}

export interface WorkspaceValues {
  inbox: InboxItem[];
  inboxCount: number;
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
  loadEmail(): Promise<void>;
  /** `check` asks the engine to verify the sign-in now. */
  loadGithub(check?: boolean): Promise<void>;
  loadProfileData(): Promise<void>;
}

/** These reject with the failure of the engine call; the caller shows it. */
export interface WorkspaceActions {
  markInbox(itemId: string, action: InboxAction): Promise<void>;
  markAllInboxRead(): Promise<void>;
  addVaultSecret(...secret: Arguments<'addVaultSecret'>): Promise<void>;
  updateVaultSecret(...change: Arguments<'updateVaultSecret'>): Promise<void>;
  addVaultLogin(...login: Arguments<'addVaultLogin'>): Promise<void>;
  updateVaultLogin(...change: Arguments<'updateVaultLogin'>): Promise<void>;
  /** Resolves to the provider keys that were switched off with the secret. */
  deleteVaultSecret: EngineClient['deleteVaultSecret'];
  deleteVaultLogin: EngineClient['deleteVaultLogin'];
  setSkillEnabled(botId: string, name: string, enabled: boolean, threadId?: string): Promise<void>;
  addEmailAccount(...account: Arguments<'addEmailAccount'>): Promise<void>;
  testEmail(address: string): Promise<void>;
  startGithub(): Promise<void>;
  githubToken(token: string): Promise<void>;
  cancelGithub(): Promise<void>;
  signOutGithub(): Promise<void>;
}

/** The engine client's calls that screens deep in the tree make directly. */
export type WorkspaceOperations = Pick<EngineClient, (typeof workspaceOperations)[number]>;

/**
 * The workspace data that no event carries: inbox, vault, skills, library, mail, GitHub and
 * profile. Read it with `useStore(wave2B, (state) => state.inbox)`.
 */
export interface WorkspaceStore
  extends ReadableStore<WorkspaceValues>,
    WorkspaceLoaders,
    WorkspaceActions,
    WorkspaceOperations {}
