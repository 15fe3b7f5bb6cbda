/*
 * Declares the shapes that the readers of provider accounts, model settings and plan usage return,
 * along with types for the configuration of the engine, spending and limits. Nothing here runs.
 * Different ways of having no value are kept apart: an optional field is absent, a nullable field
 * is null, and a plain text or list is empty. ProviderInstance combines the smaller types for
 * models, installation and capabilities, and EngineConfig does the same for the settings.
 */
import type { ProviderKeyName } from './apiKeyProviders';
import type { ModelSelection } from './types';

export interface ModelVariant {
  id: string;
  label: string;
}

/**
 * An option always has an ID and a label. readModelOption adds the other fields only with content:
 * contextWindow is above 0, and efforts and variants have at least one entry.
 */
export interface ModelOption {
  id: string;
  label: string;
  contextWindow?: number;
  efforts?: string[];
  variants?: ModelVariant[];
  /** The model can answer, but it cannot use tools. */
  lacksTools?: true;
}

export interface ProviderModels {
  default: string;
  options: ModelOption[];
  /**
   * Levels for the models as a whole, taken from the capabilities of the account if the models
   * come without any.
   */
  efforts?: string[];
}

export interface ProviderCapabilities {
  browserMcp?: boolean;
  localComputerMcp?: boolean | 'full-access';
  effortLevels?: string[];
  modelVariants?: boolean;
}

export interface ProviderInstall {
  platform?: string;
  signInCommand?: string;
  /** The install command for each platform. */
  command?: Record<string, string>;
  docsUrl?: string;
  /**
   * The label is required: without one in the input, it is derived from the ID of the account.
   */
  managed?: { label: string; downloadBytes?: number };
  server?: { package?: string; standalone?: { version?: string; downloadBytes?: number } };
  appCopy?: boolean;
}

export type ProviderAuthMethod =
  'paste-code' | 'device-code' | 'callback-url' | 'browser' | 'browser-pkce';
export type ClaudeSignIn = 'terminal' | 'in-app';

export interface CustomHeader {
  name: string;
  /** Always empty for a secret header. */
  value: string;
  configured: boolean;
  /**
   * True unless the input explicitly says false.
   */
  required: boolean;
  secret: boolean;
}

/**
 * The required fields get defaults, so an account known just by its ID is still complete: its name
 * is the ID, and its state is 'unavailable'.
 */
export interface ProviderInstance {
  instanceId: string;
  displayName: string;
  driverKind: string;
  access: 'subscription' | 'api' | 'custom' | 'unknown';
  /**
   * True if the engine sent the state 'available'; any other state gives false.
   */
  available: boolean;
  state: string;
  /**
   * Absent if the engine sent no boolean, which is not the same as false.
   */
  authenticated?: boolean;
  unverified: boolean;
  freeFallback: boolean;
  missing: boolean;
  installing: boolean;
  readOnly: boolean;
  cli?: string;
  cliDefault?: string;
  url?: string;
  cliCandidates: string[];
  customHeaders656?: { enabled: boolean; headers: CustomHeader[] };
  driver656?: string;
  /** Null: the engine offers no sign-in. Absent: the engine sent no usable value. */
  authentication?: { method: ProviderAuthMethod; signOut: boolean } | null;
  install?: ProviderInstall;
  /**
   * The same for the accounts of one response, because the engine sends it once for the whole
   * list.
   */
  claudeSignIn?: ClaudeSignIn;
  claudeAccount?: { isDefault?: boolean; configDir?: string; signInCommand?: string };
  capabilities?: ProviderCapabilities;
  reason?: string;
  reasonCode?: string;
  authenticationUnavailableReason?: string;
  version?: string;
  paidPlanRequired?: 'login' | 'api-key';
  models: ProviderModels;
}

export interface ProviderAuthFlow {
  /**
   * An unknown or missing phase is stored as 'failed'.
   */
  phase: 'waiting' | 'verifying' | 'succeeded' | 'failed' | 'expired' | 'cancelled';
  flowId: string | null;
  authorizationUrl: string | null;
  /** The date as a text. */
  expiresAt: string | null;
  userCode?: string;
  kind?: ProviderAuthMethod | 'pasted-code';
  message?: string;
  reason?: string;
  output?: string[];
}

/**
 * A key of EngineConfig.savedKeys. That record needs an entry for each name here, so adding a name
 * requires one there as well.
 */
export type SavedKeyName =
  | 'openaiLiveKey'
  | 'azureOpenAIKey'
  | 'azureSpeechKey'
  | 'fishAudioKey'
  | 'geminiTtsKey'
  | 'ttsKey';

export interface LiveSettings {
  configured: boolean;
  ready: boolean;
  provider: string;
  voice: string;
  keySource: string;
  readTypedReplies: boolean;
  idleMinutes: number;
  azureEndpoint: string;
  azureDeployment: string;
}

export interface TtsSettings {
  configured: boolean;
  ready: boolean;
  provider: string;
  voice: string;
  baseUrl: string;
  model: string;
  everyReply: boolean;
  playbackRate: number;
}

export interface DeciderSettings {
  provider: string;
  chosen?: string;
  configured: boolean;
  enabled: boolean;
  model: string;
  baseUrl: string;
}

export interface ConfigFeatures {
  browser?: boolean;
  skillBurger: boolean;
  threadTabs: boolean;
  suggestedReplies: boolean;
  skillsLibrary: boolean;
}

export interface BrowserEngine {
  kind: 'engine' | 'unavailable';
  engine?: 'agent-browser' | 'chrome';
  version?: string;
  chrome?: string;
  reason?: string;
  installError?: string;
  /**
   * Present as true or absent; the type does not allow false.
   */
  noChrome?: true;
  installable?: boolean;
  installing?: boolean;
  serverSites?: boolean;
  myChrome: boolean;
}

export interface HostInfo {
  isCloudHost?: boolean;
  browserLabel?: string;
  local?: { connected?: boolean; actionTitle?: string; actionDetail?: string };
}

/**
 * Holds just the numbers that were sent. If there are none, ModelConfig stores null instead of an
 * empty object.
 */
export interface FishSynthesis {
  temperature?: number;
  topP?: number;
  speed?: number;
  mp3Bitrate?: number;
}

export interface ImageModelChoice {
  provider: string;
  model: string;
  configured: boolean;
}

/**
 * readModelConfig fills every section, so code that uses this type need not check for missing
 * sections. The values inside can still be null or empty.
 */
export interface ModelConfig {
  opencodeProviderKeys: string[];
  tts: {
    hearWith: 'elevenlabs' | 'device';
    hearLanguage: string;
    fishModel: string;
    callPauseMs: number | null;
    fishSynthesis: FishSynthesis | null;
    included: boolean;
    /** The available speech providers; empty if the engine does not list them. */
    providers: string[];
  };
  live: {
    provider: string;
    geminiVoice: string;
    geminiModel: string;
    customEndpoint: string;
    customModel: string;
    freeTalk: boolean;
    standby: boolean;
    standbyIdleSeconds: number | null;
    historyMessages: number | null;
    historyMessageChars: number | null;
    historyTotalChars: number | null;
  };
  image: {
    auto: boolean;
    ready: boolean;
    maxPerTurn: number;
    complexity: string;
    customUrl: string;
    customModel: string;
    primary: ImageModelChoice | null;
    fallback: ImageModelChoice | null;
    openaiConfigured: boolean;
    geminiConfigured: boolean;
    customKeyConfigured: boolean;
    xaiConfigured: boolean;
    openrouterConfigured: boolean;
  };
  video: {
    /**
     * False if the input has no video section at all. The other fields then hold defaults, such as
     * 12 for maxPerTurn and 20 for dailyUsd.
     */
    present: boolean;
    provider: string;
    model: string;
    ready: boolean;
    auto: boolean;
    maxPerTurn: number;
    dailyUsd: number;
    connections: Record<string, boolean>;
  };
  decider: {
    api: string;
    keySource: string;
    included: boolean;
    sharedKey: boolean;
    jobs: { roomRouting: boolean; turnEffort: boolean };
    timeouts: { roomRoutingMs: number | null; turnEffortMs: number | null };
    /** The available providers; empty if the engine does not list them. */
    providers: string[];
  };
  helpers: {
    own: { quick: boolean; workersAi: boolean; openrouter: boolean };
    sharedKey: boolean;
  };
  box: { present: boolean; configured: boolean; included: boolean; hint: string };
  /**
   * customHeaders lists the names of the headers without their values.
   */
  openaiCompat: { configured: boolean; url: string; customHeaders: string[] };
}

export interface EngineConfig {
  supportsVaultBinding: boolean;
  craftWrapperPath?: string;
  keys: Record<ProviderKeyName, { configured: boolean }>;
  savedKeys: Record<SavedKeyName, { configured: boolean }>;
  live: LiveSettings;
  tts: TtsSettings;
  decider: DeciderSettings;
  privacy: { offTheGrid: boolean; usageData: boolean; dailyCheckin: boolean };
  imagePrimary: { provider: string; model: string } | null;
  features?: ConfigFeatures;
  browserEngine?: BrowserEngine;
  host579d?: HostInfo;
  parity656: ModelConfig;
}

export type UsageGrouping = 'bot' | 'model';

export interface UsageGroup {
  key: string;
  label: string;
  turns: number;
  input: number;
  output: number;
  cachedInput: number;
  costUsd: number | null;
  billableUsd: number | null;
  /** Charged through an API key, even if the price is unknown. */
  isBilled: boolean;
  /** The price of some charged answers is unknown. */
  isUnpriced: boolean;
  barTokens: number;
}

export interface UsageReport {
  from: string;
  to: string;
  groupBy: UsageGrouping;
  groups: UsageGroup[];
  total: UsageGroup;
  /**
   * The usage that costs nothing extra. It cannot be derived from the groups, because a bot may
   * be billed for only some of its turns.
   */
  notBilled: { usd: number; turns: number; tokens: number };
  billing: { currency: string } | null;
}

export type UsageStops = 'everything' | 'unattended';

/** A missing field means no limit. */
export interface SpendLimits {
  dailyUsd?: number;
  monthlyUsd?: number;
  dailyTokens?: number;
  monthlyTokens?: number;
}

export interface UsageCap {
  id: string;
  scope: 'bot' | 'server';
  /**
   * Optional for both scopes: the type does not tie it to the scope 'bot', so code has to check it
   * before use.
   */
  botId?: string;
  period: 'day' | 'month';
  unit: 'usd' | 'tokens';
  limit: number;
  used: number;
  percent: number;
  warn: boolean;
  reached: boolean;
  resetsAt: number;
}

export interface UsageCaps {
  stops: UsageStops;
  savedStops: UsageStops;
  server: SpendLimits;
  bots: Record<string, SpendLimits>;
  /** Values that environment variables of the server set. The user cannot change them. */
  env: {
    stops: boolean;
    server: string[];
    values: { stops?: UsageStops; server: SpendLimits };
  };
  caps: UsageCap[];
}

/**
 * Neither percentage is computed from the other, so one may be null while the other is known.
 */
export interface UsageWindow {
  available: boolean;
  usedPercent: number | null;
  remainingPercent: number | null;
  resetsAt: number | null;
}

export interface PlanUsageAccount {
  id: string;
  name: string;
  driver: string;
  plan: string | null;
  /**
   * Null if the account reported no problem. The text may be a default message if the engine
   * marked a failure without describing it.
   */
  error: string | null;
  fiveHour: UsageWindow | null;
  weekly: UsageWindow | null;
}

export interface PlanUsage {
  /**
   * Milliseconds since 1970. If the response has no usable time, this is the moment of reading.
   */
  checkedAt: number;
  accounts: PlanUsageAccount[];
}

export interface ServerLimitValues {
  maxBots: number;
  excludeArchivedBots: boolean;
  fileStorageGb: number;
  maxFileSizeMb: number;
  maxMcpServers: number;
  maxSections: number;
  maxRunningTurns: number;
}

export interface ServerLimits {
  /**
   * Holds a number for each limit, including those named in defaulted.
   */
  config: ServerLimitValues;
  /** The limits that the engine did not send, so that defaults apply. */
  defaulted: (keyof ServerLimitValues)[];
}

/** Bots that are supposed to use the same models. Saving a group does not change the bots. */
export interface ModelGroup {
  id: string;
  name: string;
  botIds: string[];
  /**
   * May be absent, whereas fallback is always a list, possibly an empty one.
   */
  modelSelection?: ModelSelection;
  fallback: ModelSelection[];
}
