/*
 * Turns raw responses of the engine into the account and sign-in types. normalizeInstances reads
 * the Claude sign-in method once and passes it with each item to normalizeInstance, which builds
 * the required fields first and then adds optional ones by changing the new object in place.
 * Optional fields without a usable value are mostly left absent instead of being set to undefined,
 * and items without an ID are dropped. normalizeAuthFlow is independent of this path.
 */
import {
  asCleanText,
  asRecord,
  asSentText,
  asTrue,
  collect,
  collectEntries,
  hasFields,
  httpUrlOrNull,
  isNonBlankText,
  isNumber,
  isRecord,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from './coerce';
import { copyBooleans, copyNumbers, copySentTexts, copyTexts } from './copyFields';
import { normalizeEffortIds, normalizeVariants } from './effort';
import type {
  ClaudeSignIn,
  CustomHeader,
  ModelOption,
  ProviderAuthFlow,
  ProviderCapabilities,
  ProviderInstall,
  ProviderInstance,
  ProviderModels,
} from './providerTypes';

const accesses = ['subscription', 'api', 'custom'] as const;
const signInMethods = [
  'paste-code',
  'device-code',
  'callback-url',
  'browser',
  'browser-pkce',
] as const;
/**
 * A flow may report 'pasted-code', which is not accepted as the sign-in method of an account.
 */
const flowKinds = [...signInMethods, 'pasted-code'] as const;
const flowPhases = ['waiting', 'verifying', 'succeeded', 'failed', 'expired', 'cancelled'] as const;
const claudeSignIns = ['terminal', 'in-app'] as const;
const paidPlans = ['login', 'api-key'] as const;

/**
 * Returns the text unchanged, so an ID such as 'composio  1' keeps its double space. Blank texts
 * become null, which makes collect drop the item.
 */
const filledText = (value: unknown): string | null => (isNonBlankText(value) ? value : null);

function readHeader(item: unknown): CustomHeader | null {
  const raw = asRecord(item);
  const name = filledText(raw.name);
  if (name === null) return null;
  const secret = asTrue(raw.secret);
  // The value of a secret header is emptied here, so it does not get into the headers of a
  // ProviderInstance. required is true unless the input says false.
  return {
    name,
    value: secret ? '' : asSentText(raw.value),
    configured: asTrue(raw.configured),
    required: raw.required !== false,
    secret,
  };
}

function readModelOption(item: unknown): ModelOption | null {
  const raw = asRecord(item);
  const id = filledText(raw.id);
  if (id === null) return null;
  const option: ModelOption = { id, label: asCleanText(raw.label, asCleanText(id)) };
  // A context window of 0 is left out, as if none had been sent.
  if (isNumber(raw.contextWindow) && raw.contextWindow > 0) {
    option.contextWindow = raw.contextWindow;
  }
  // The ?? operator moves on only for null or undefined. An empty effortLevels list therefore
  // hides efforts instead of falling back to it.
  const efforts = normalizeEffortIds(raw.effortLevels ?? raw.efforts);
  if (efforts.length > 0) option.efforts = efforts;
  const variants = normalizeVariants(raw.variants);
  if (variants.length > 0) option.variants = variants;
  if (Array.isArray(raw.lacks) && raw.lacks.includes('tools')) option.lacksTools = true;
  return option;
}

function readModels(value: unknown, capabilities: RawRecord): ProviderModels {
  const raw = asRecord(value);
  const models: ProviderModels = {
    default: asSentText(raw.default),
    options: collect(raw.options, readModelOption),
  };
  // Levels sent with the models win over those of the account. With { effortLevels: ['low'] } in
  // the capabilities and none in the models, efforts is ['low'].
  const efforts = normalizeEffortIds(raw.effortLevels ?? raw.efforts ?? capabilities.effortLevels);
  if (efforts.length > 0) models.efforts = efforts;
  return models;
}

function readCapabilities(raw: RawRecord): ProviderCapabilities {
  const capabilities: ProviderCapabilities = {};
  copyBooleans(capabilities, raw, ['browserMcp', 'modelVariants']);
  const computer = raw.localComputerMcp;
  // Besides a boolean, this field may be the text 'full-access', so it is checked by hand. Other
  // texts leave it absent.
  if (typeof computer === 'boolean' || computer === 'full-access') {
    capabilities.localComputerMcp = computer;
  }
  const effortLevels = normalizeEffortIds(raw.effortLevels);
  if (effortLevels.length > 0) capabilities.effortLevels = effortLevels;
  return capabilities;
}

function readInstall(raw: RawRecord, instanceId: string): ProviderInstall {
  const install: ProviderInstall = {};
  copySentTexts(install, raw, ['platform', 'signInCommand']);
  copyBooleans(install, raw, ['appCopy']);
  // Platforms without a command disappear: { linux: 'apt', mac: '' } becomes { linux: 'apt' }.
  if (hasFields(raw.command)) install.command = collectEntries(raw.command, filledText);
  // An address such as javascript:alert(1) gives null, and docsUrl stays absent.
  const docsUrl = httpUrlOrNull(raw.docsUrl);
  if (docsUrl) install.docsUrl = docsUrl;
  if (hasFields(raw.managed)) {
    const ownName = instanceId === 'antigravity' ? 'Antigravity' : instanceId;
    install.managed = { label: asCleanText(raw.managed.label, ownName) };
    copyNumbers(install.managed, raw.managed, ['downloadBytes']);
  }
  if (hasFields(raw.server)) {
    // The copy functions write into an existing object, so server has to be created first. It can
    // stay empty if none of its fields is usable.
    install.server = {};
    copySentTexts(install.server, raw.server, ['package']);
    const { standalone } = raw.server;
    if (hasFields(standalone)) {
      install.server.standalone = {};
      copySentTexts(install.server.standalone, standalone, ['version']);
      copyNumbers(install.server.standalone, standalone, ['downloadBytes']);
    }
  }
  return install;
}

/**
 * Adds how the user signs in to the account. For Claude accounts, also adds the folder and the
 * command for signing in.
 */
function addAccount(instance: ProviderInstance, raw: RawRecord): void {
  const { authentication, claudeAccount } = raw;
  const method = oneOf(asRecord(authentication).method, signInMethods);
  // asRecord hides the difference between null and a missing value, so the raw value is tested.
  // Null is kept as a statement of its own, while an unknown method leaves the field absent.
  if (authentication === null) {
    instance.authentication = null;
  } else if (method) {
    instance.authentication = { method, signOut: asTrue(asRecord(authentication).signOut) };
  }
  if (hasFields(claudeAccount)) {
    instance.claudeAccount = {};
    copyBooleans(instance.claudeAccount, claudeAccount, ['isDefault']);
    copySentTexts(instance.claudeAccount, claudeAccount, ['configDir', 'signInCommand']);
  }
}

/**
 * Returns undefined without a usable instanceId. Most state flags come from raw.snapshot, while
 * identity, access and models come from the top level. The capabilities are needed twice: as the
 * fallback for the effort levels of the models and, if not empty, as a field of their own.
 */
export function normalizeInstance(
  value: unknown,
  claudeSignIn?: ClaudeSignIn,
): ProviderInstance | undefined {
  const raw = asRecord(value);
  const instanceId = filledText(raw.instanceId);
  if (instanceId === null) return undefined;
  const snapshot = asRecord(raw.snapshot);
  const capabilities = asRecord(raw.capabilities);
  const instance: ProviderInstance = {
    instanceId,
    displayName: asCleanText(raw.displayName, instanceId),
    driverKind: asSentText(raw.driverKind, 'unknown'),
    access: oneOf(raw.access, accesses) ?? 'unknown',
    available: snapshot.state === 'available',
    state: asSentText(snapshot.state, 'unavailable'),
    unverified: asTrue(snapshot.unverified),
    freeFallback: asTrue(snapshot.freeFallback),
    missing: asTrue(snapshot.missing),
    installing: asTrue(snapshot.installing),
    readOnly: asTrue(raw.readOnly),
    cliCandidates: collect(raw.cliCandidates, filledText),
    models: readModels(raw.models, capabilities),
  };
  copyBooleans(instance, snapshot, ['authenticated']);
  copySentTexts(instance, raw, ['cli', 'cliDefault', 'url']);
  copySentTexts(instance, snapshot, ['reasonCode', 'version']);
  copyTexts(instance, snapshot, ['reason', 'authenticationUnavailableReason']);
  if (isRecord(raw.customHeaders)) {
    instance.customHeaders656 = {
      enabled: asTrue(raw.customHeaders.enabled),
      headers: collect(raw.customHeaders.headers, readHeader),
    };
  }
  if (isNonBlankText(raw.driver)) instance.driver656 = raw.driver;
  addAccount(instance, raw);
  if (hasFields(raw.install)) instance.install = readInstall(raw.install, instanceId);
  if (claudeSignIn) instance.claudeSignIn = claudeSignIn;
  if (hasFields(capabilities)) instance.capabilities = readCapabilities(capabilities);
  const paidPlan = oneOf(snapshot.paidPlanRequired, paidPlans);
  if (paidPlan) instance.paidPlanRequired = paidPlan;
  return instance;
}

export function normalizeInstances(response: unknown): ProviderInstance[] {
  const raw = asRecord(response);
  // An unknown method gives undefined, so the field stays absent on all accounts of the list.
  const claudeSignIn = oneOf(raw.claudeSignIn, claudeSignIns);
  return collect(raw.instances, (item) => normalizeInstance(item, claudeSignIn));
}

/**
 * A missing auth record still gives a flow: the phase becomes 'failed', and the ID, address and
 * expiry become null. Callers therefore cannot tell a missing or unknown phase from a real failure
 * by the phase alone.
 */
export function normalizeAuthFlow(response: unknown): ProviderAuthFlow {
  const raw = asRecord(asRecord(response).auth);
  const flow: ProviderAuthFlow = {
    phase: oneOf(raw.phase, flowPhases) ?? 'failed',
    flowId: nonEmptyText(raw.flowId),
    authorizationUrl: httpUrlOrNull(raw.authorizationUrl),
    expiresAt: nonEmptyText(raw.expiresAt),
  };
  copySentTexts(flow, raw, ['userCode']);
  const kind = oneOf(raw.kind, flowKinds);
  if (kind) flow.kind = kind;
  copyTexts(flow, raw, ['message', 'reason']);
  // Entries that are not texts are skipped. A list without any text still gives an empty list, not
  // an absent field.
  if (Array.isArray(raw.output)) {
    flow.output = raw.output.filter((line): line is string => typeof line === 'string');
  }
  return flow;
}
