/*
 * Turns the engine's configuration response into an EngineConfig. normalizeConfig is the entry
 * point: it gives parts of the response to a small reader for each group, while readModelConfig
 * and readHostInfo receive the whole response because their fields are spread over it. Missing or
 * invalid records are replaced by empty ones, so the readers here fill in defaults instead of
 * throwing. Groups such as keys, live and tts are in the result regardless of the response,
 * whereas features, browserEngine, host579d and craftWrapperPath can be absent.
 */
import { apiKeyProviders, type ProviderKeyName } from './apiKeyProviders';
import {
  asCleanText,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  hasFields,
  oneOf,
  type RawRecord,
} from './coerce';
import { copyBooleans, copyFlags, copySentTexts, copyTexts } from './copyFields';
import { readModelConfig } from './modelConfig';
import type {
  BrowserEngine,
  ConfigFeatures,
  DeciderSettings,
  EngineConfig,
  HostInfo,
  LiveSettings,
  SavedKeyName,
  TtsSettings,
} from './providerTypes';

const savedKeys: readonly SavedKeyName[] = [
  'openaiLiveKey',
  'azureOpenAIKey',
  'azureSpeechKey',
  'fishAudioKey',
  'geminiTtsKey',
  'ttsKey',
];
const browserKinds = ['engine', 'unavailable'] as const;
const browserEngines = ['agent-browser', 'chrome'] as const;

/** Reads whether each key is stored. The engine never sends the keys themselves. */
const readKeys = <Name extends string>(raw: RawRecord, names: readonly Name[]) =>
  Object.fromEntries(
    names.map((name) => [name, { configured: asTrue(asRecord(raw[name]).configured) }]),
  ) as Record<Name, { configured: boolean }>;

/**
 * Returns the path of a program that connects bots to the "Craft anything" service, or an empty
 * text. The path becomes part of a command, so only a plain absolute path to that program is
 * accepted.
 */
export function craftWrapperPathOrEmpty(value: unknown): string {
  const path = asSentText(value).trim();
  // The allowed characters exclude spaces, quotes and semicolons, which would have a meaning in a
  // command. They do include dots, so "." and ".." would pass as folder names, and the last test
  // rejects them: "/opt/../" matches the pattern but fails there. At least one folder is required
  // before the file name.
  const isPlain =
    path.length <= 512 &&
    /^(?:\/[\w.-]+){1,30}\/tolva-craft-anything-mcp-wrapper\.mjs$/.test(path) &&
    !/\/\.{1,2}\//.test(path);
  return isPlain ? path : '';
}

/**
 * The default for idleMinutes is applied before the limits: a missing value becomes 5, 0 becomes 1
 * and 90 becomes 60. Fractions within the range are kept.
 */
const readLive = (raw: RawRecord): LiveSettings => ({
  configured: asTrue(raw.configured),
  ready: asTrue(raw.ready),
  provider: asSentText(raw.provider, 'openai'),
  voice: asSentText(raw.voice),
  keySource: asSentText(raw.keySource),
  readTypedReplies: asTrue(raw.readTypedReplies),
  idleMinutes: Math.min(60, Math.max(1, asNumber(raw.idleMinutes, 5))),
  azureEndpoint: asSentText(raw.azureEndpoint),
  azureDeployment: asSentText(raw.azureDeployment),
});

/**
 * Any finite playbackRate is passed on as sent. Other values, including a number sent as text,
 * become 1.
 */
const readTts = (raw: RawRecord): TtsSettings => ({
  configured: asTrue(raw.configured),
  ready: asTrue(raw.ready),
  provider: asSentText(raw.provider, 'system'),
  voice: asSentText(raw.voice),
  baseUrl: asSentText(raw.baseUrl),
  model: asSentText(raw.model),
  everyReply: asTrue(raw.everyReply),
  playbackRate: asNumber(raw.playbackRate, 1),
});

function readDecider(raw: RawRecord): DeciderSettings {
  const decider: DeciderSettings = {
    provider: asSentText(raw.provider, 'off'),
    configured: asTrue(raw.configured),
    enabled: asTrue(raw.enabled),
    model: asSentText(raw.model),
    baseUrl: asSentText(raw.baseUrl),
  };
  // Unlike the fields above, this one stays absent if it is blank or missing, so there is no
  // default value to mistake for a choice.
  copySentTexts(decider, raw, ['chosen']);
  return decider;
}

function readFeatures(value: unknown): ConfigFeatures {
  const raw = asRecord(value);
  // The defaults go in two directions. Two features stay on unless the engine sends exactly false,
  // and the other two need exactly true. An empty record therefore gives true, false, true, false.
  const features: ConfigFeatures = {
    skillBurger: raw.skillBurger !== false,
    threadTabs: asTrue(raw.threadTabs),
    suggestedReplies: raw.suggestedReplies !== false,
    skillsLibrary: asTrue(raw.skillsLibrary),
  };
  // This field has three states: true, false, and absent if the engine sends no boolean.
  copyBooleans(features, raw, ['browser']);
  return features;
}

function readBrowserEngine(value: unknown): BrowserEngine | undefined {
  const raw = asRecord(value);
  const kind = oneOf(raw.kind, browserKinds);
  // Without a known kind the whole group is dropped, even if its other fields are valid. An
  // unknown engine below costs only that one field.
  if (!kind) return undefined;
  const browser: BrowserEngine = { kind, myChrome: asTrue(raw.myChrome) };
  const engine = oneOf(raw.engine, browserEngines);
  if (engine) browser.engine = engine;
  copySentTexts(browser, raw, ['version', 'chrome']);
  copyTexts(browser, raw, ['reason', 'installError']);
  copyFlags(browser, raw, ['noChrome']);
  copyBooleans(browser, raw, ['installable', 'installing', 'serverSites']);
  return browser;
}

/** The fields with the host information differ between engine versions. */
function readHostInfo(raw: RawRecord): HostInfo | undefined {
  const host = asRecord(raw.host);
  const browserEngine = asRecord(raw.browserEngine);
  const browser = asRecord(raw.browser);
  const info: HostInfo = {};
  // The first real boolean wins, in this order. The type is tested instead of the truth of the
  // value, because false is an answer too and must end the search.
  const isCloudHost = [raw, host, browserEngine, browser]
    .map((source) => source.isCloudHost)
    .find((value): value is boolean => typeof value === 'boolean');
  if (isCloudHost !== undefined) info.isCloudHost = isCloudHost;
  // Here an empty text does not end the search, so a label that is blank after cleaning cannot
  // hide a later one. The browser record comes first, unlike in the search above.
  const browserLabel =
    asCleanText(browser.label) ||
    asCleanText(host.browserLabel) ||
    asCleanText(browserEngine.label);
  if (browserLabel) info.browserLabel = browserLabel;
  // Only null and undefined lead to the next field. Any other value ends the search, and if it is
  // not a record, it is read as an empty one.
  const source = asRecord(raw.local ?? host.local ?? raw.thisComputer ?? raw.computer);
  const local: NonNullable<HostInfo['local']> = {};
  copyBooleans(local, source, ['connected']);
  copyTexts(local, source, ['actionTitle', 'actionDetail']);
  // An empty record is left out, so if `local` exists, it has at least one valid field.
  if (hasFields(local)) info.local = local;
  return hasFields(info) ? info : undefined;
}

function readImagePrimary(value: unknown): EngineConfig['imagePrimary'] {
  const raw = asRecord(value);
  const provider = asSentText(raw.provider);
  // Trimming serves only to detect a blank provider. The provider itself is returned with its
  // spaces, and a missing model becomes an empty text.
  return provider.trim() ? { provider, model: asSentText(raw.model) } : null;
}

export function normalizeConfig(response: unknown): EngineConfig {
  const raw = asRecord(response);
  const membership = asRecord(raw.membership);
  const privacy = asRecord(raw.privacy);
  // Vault binding needs all three conditions. An empty team record is still truthy, so `team: {}`
  // is enough to rule it out.
  const config: EngineConfig = {
    supportsVaultBinding:
      !raw.team && membership.authority === 'local' && membership.pairingCodes === true,
    keys: readKeys(raw, Object.keys(apiKeyProviders) as ProviderKeyName[]),
    savedKeys: readKeys(asRecord(raw.savedKeys), savedKeys),
    live: readLive(asRecord(raw.live)),
    tts: readTts(asRecord(raw.tts)),
    decider: readDecider(asRecord(raw.decider)),
    privacy: {
      offTheGrid: asTrue(privacy.offTheGrid),
      usageData: asTrue(privacy.usageData),
      dailyCheckin: asTrue(privacy.dailyCheckin),
    },
    imagePrimary: readImagePrimary(asRecord(raw.imageGen).primary),
    parity656: readModelConfig(raw),
  };
  const craftWrapperPath = craftWrapperPathOrEmpty(asRecord(raw.capabilities).craftWrapperPath);
  if (craftWrapperPath) config.craftWrapperPath = craftWrapperPath;
  // Null counts as sent here and gives the default features. Only a missing field leaves the group
  // out.
  if (raw.features !== undefined) config.features = readFeatures(raw.features);
  const browserEngine = readBrowserEngine(raw.browserEngine);
  if (browserEngine) config.browserEngine = browserEngine;
  const host = readHostInfo(raw);
  if (host) config.host579d = host;
  return config;
}
