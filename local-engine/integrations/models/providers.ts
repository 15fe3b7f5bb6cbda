import { notFound } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import type { LearnedLimits } from '../../bot/turn/learnedLimits';
import type { Workspace } from '../../context';
import { isComputerOwner } from '../../people/access';
import type { ModelSelection } from '../../wire';
import { decryptSecret, listSecrets, type SecretKind } from '../../workspaces/vault/secrets';
import { fetchFor } from '../networkAccess';
import { readAllowance } from '../starter/allowance';
import { isStarter, starterInstance } from '../starter/starterInstance';
import { apiProviders, defaultModelPatternFor } from './apiProviders';
import type { ServerSoftware } from './localContextWindow';
import { modelVersionOf, withEffortsOrVariants } from './modelEfforts';
import { isChatModel, type ModelOption, type ModelServerAccess } from './modelServer';
import { describePractice, practiceInstance } from './practice';
import type { ProtocolVariant } from './protocols';

export interface CustomHeader {
  name: string;
  /** Absent for a secret header, whose value is in the vault. */
  value?: string;
  secret: boolean;
}

/** The database record of a provider. An API provider stores only its models and state. */
interface StoredProvider {
  name?: string;
  url?: string;
  models?: ModelOption[];
  /** The models that the user has selected, in this order. All models if absent. */
  chosen?: string[];
  headers?: { enabled: boolean; rows: CustomHeader[] };
  software?: ServerSoftware;
  /** Why the provider did not respond to the last check. */
  problem?: string;
  /** When the provider last returned its models. */
  listedAt?: number;
  /** The provider has rejected the key, even if its public model list still works. */
  isRefused?: boolean;
  /** The user has disconnected the server. Its name and address remain for the bots that use it. */
  isDisconnected?: boolean;
  /** The user has removed a server that was found on this computer. */
  isHidden?: true;
  /** Set as soon as the provider has been available once. */
  wasReady?: true;
  /** What the engine has learned about each model from its responses. */
  measured?: Record<string, LearnedLimits>;
}

export interface Provider extends StoredProvider {
  id: string;
  name: string;
  url: string;
  kind: 'own' | 'local' | 'maker';
  hasKey: boolean;
  models: ModelOption[];
  protocol?: ProtocolVariant;
  defaultModelPattern?: RegExp | undefined;
  /** Path that checks a key, for a provider whose model list is public. */
  keyPath?: string;
}

/**
 * Returns where the vault stores an API key. The keys of API providers belong to the
 * configuration.
 */
export const keyLocation = (id: string) => {
  const provider = apiProviders.find((one) => one.id === id);
  return provider
    ? { kind: 'config' as const, name: `${provider.configGroup}.key` }
    : { kind: 'provider' as const, name: `${id}.key` };
};
export const headerName = (id: string, header: string) => `${id}.header.${header.toLowerCase()}`;

export function readStoredProviders(w: Workspace): Map<string, StoredProvider> {
  const rows = w.db.all<{ id: string; record: string }>(
    'SELECT id, record FROM providers WHERE accountId = ? ORDER BY rowid',
    w.accountId,
  );
  return new Map(rows.map(({ id, record }) => [id, JSON.parse(record)]));
}

export const publishProviders = (w: Workspace) =>
  w.events.publish(w.accountId, { kind: 'instances' });

export function saveProvider(w: Workspace, id: string, change: StoredProvider): void {
  const before = readStoredProviders(w).get(id);
  const record = JSON.stringify({ ...before, ...change });
  if (record === JSON.stringify(before)) return;
  w.db.run(
    `INSERT INTO providers (accountId, id, record) VALUES (?, ?, ?)
      ON CONFLICT (accountId, id) DO UPDATE SET record = excluded.record`,
    w.accountId,
    id,
    record,
  );
  publishProviders(w);
}

export const isProviderInUse = (w: Workspace, id: string): boolean =>
  ['bots', 'threads'].some((table) => {
    const field = "record ->> '$.modelSelection.instanceId'";
    const sql = `SELECT 1 FROM ${table} WHERE accountId = ? AND ${field} = ?`;
    return w.db.first(sql, w.accountId, id) !== undefined;
  });

/**
 * Returns the user's own servers, those found on this computer, and all API providers, with or
 * without a key.
 */
export function listProviders(w: Workspace): Provider[] {
  const stored = readStoredProviders(w);
  const keys = [...listSecrets(w, 'config'), ...listSecrets(w, 'provider')];
  const hasKey = (id: string) => keys.some(({ name }) => name === keyLocation(id).name);
  const ownServers = [...stored].flatMap(([id, one]): Provider[] => {
    const { name, url, models = [], isDisconnected } = one;
    if (!name || !url || (isDisconnected && !isProviderInUse(w, id))) return [];
    const defaultModelPattern = defaultModelPatternFor(url);
    return [
      { ...one, id, name, url, models, defaultModelPattern, kind: 'own', hasKey: hasKey(id) },
    ];
  });
  const local = (isComputerOwner(w) ? w.localServers.found : [])
    .filter(
      ({ id, url }) => !stored.get(id)?.isHidden && !ownServers.some((one) => one.url === url),
    )
    .map((one): Provider => ({ ...one, kind: 'local', hasKey: false }));
  const apiServices = apiProviders.map(
    ({ models: known = [], contextWindow, ...service }): Provider => {
      const { models = [], problem, isRefused, listedAt, measured } = stored.get(service.id) ?? {};
      const listed = models.length > 0 ? models : known.map((id) => ({ id, label: id }));
      return {
        ...service,
        ...(problem && { problem }),
        ...(isRefused && { isRefused }),
        ...(listedAt && { listedAt }),
        ...(measured && { measured }),
        url: w.settings.testProviderUrl ?? service.url,
        models: listed.map((model) => ({ ...(contextWindow && { contextWindow }), ...model })),
        kind: 'maker',
        hasKey: hasKey(service.id),
      };
    },
  );
  return [...ownServers, ...local, ...apiServices];
}

export function findProvider(w: Workspace, id: string): Provider {
  const provider = listProviders(w).find((one) => one.id === id);
  if (!provider) throw notFound('instance');
  return provider;
}

export function readSecretByName(w: Workspace, kind: SecretKind, name: string): string | undefined {
  const secret = listSecrets(w, kind).find((one) => one.name === name);
  return secret && decryptSecret(w, kind, secret.id);
}

/**
 * Returns the address with the decrypted key and headers. Call it only for the request that needs
 * them.
 */
export function modelServerAccess(w: Workspace, provider: Provider): ModelServerAccess {
  const { id, url, headers, protocol, software } = provider;
  const key = keyLocation(id);
  const sent = headers?.enabled ? headers.rows : [];
  const readValue = ({ name, value }: CustomHeader) =>
    value ?? readSecretByName(w, 'provider', headerName(id, name)) ?? '';
  return {
    url,
    protocol,
    software,
    fetch: fetchFor(w),
    key: readSecretByName(w, key.kind, key.name),
    headers: Object.fromEntries(sent.map((header) => [header.name, readValue(header)])),
  };
}

export const isConnected = ({ kind, hasKey, isDisconnected }: Provider): boolean =>
  kind === 'maker' ? hasKey : !isDisconnected;

const selectableModels = ({ url, models, chosen }: Provider): ModelOption[] =>
  (chosen?.map((id) => models.find((one) => one.id === id) ?? { id, label: id }) ?? models).map(
    (option) => withEffortsOrVariants(url, option),
  );

/** Returns the newest of the models that are suitable as the default, or else the first model. */
export function defaultModelOf(provider: Provider): string {
  const options = selectableModels(provider);
  const [newest] = options
    .filter(({ id }) => provider.defaultModelPattern?.test(id))
    .toSorted((one, other) => modelVersionOf(other.id) - modelVersionOf(one.id));
  return (newest ?? options[0])?.id ?? '';
}

export const refusedKeyText = ({ kind }: Provider): string =>
  kind === 'maker'
    ? 'The provider does not accept the saved key. Enter a new one.'
    : 'The server does not accept the saved key. Check the address and enter the key again.';

/** Returns why a provider cannot be used now, and what the user can do. Undefined if it works. */
export function unavailableReason(provider: Provider): string | undefined {
  const { isDisconnected, isRefused, problem } = provider;
  if (isDisconnected) return 'You have disconnected it. Its bots will continue once it is back.';
  if (!isConnected(provider)) return 'It answers as soon as it has your API key.';
  return isRefused ? refusedKeyText(provider) : problem;
}

/** Returns the connected providers that work now and have a chat model. */
export const listReadyProviders = (w: Workspace): Provider[] =>
  listProviders(w).filter((one) => {
    const model = defaultModelOf(one);
    return !unavailableReason(one) && model !== '' && isChatModel(model);
  });

/**
 * Adds abilities of a model that its server has recently rejected to those that the model lacks.
 */
function withRejectedAbilities(
  w: Workspace,
  { measured }: Provider,
  option: ModelOption,
): ModelOption {
  const { lacks = [], until = 0 } = measured?.[option.id] ?? {};
  if (lacks.length === 0 || until <= w.clock.now()) return option;
  return { ...option, lacks: [...new Set([...(option.lacks ?? []), ...lacks])] };
}

function describeProvider(w: Workspace, provider: Provider) {
  const { id, name, url, kind, hasKey, headers, isDisconnected } = provider;
  const isOwn = kind !== 'maker';
  const reason = unavailableReason(provider);
  return {
    instanceId: id,
    displayName: name,
    driverKind: 'openaiCompatAgent',
    access: isOwn ? 'custom' : 'api',
    ...(isOwn && { url, driver: 'openai-compat' }),
    ...(kind === 'own' && {
      customHeaders: {
        enabled: headers?.enabled ?? false,
        headers: (headers?.rows ?? []).map(({ name: header, value = '', secret }) => ({
          name: header,
          value,
          secret,
          configured: true,
          required: true,
        })),
      },
    }),
    snapshot: {
      state: reason ? 'unavailable' : 'available',
      authenticated: isOwn || hasKey,
      ...(isDisconnected && { missing: true }),
      ...(reason && { reason: translate(w, reason) }),
    },
    authentication: null,
    models: {
      default: defaultModelOf(provider),
      options: selectableModels(provider).map((option) =>
        withRejectedAbilities(w, provider, option),
      ),
    },
  };
}

/**
 * The built-in models, which answer from the practice script: the practice model and, with free
 * messages, the starter.
 */
export const practiceInstances = (w: Workspace) =>
  readAllowance(w) ? [describePractice(w), starterInstance] : [describePractice(w)];

export const listInstances = (w: Workspace) => [
  ...practiceInstances(w),
  ...w.simulatedAgents.describe(),
  ...listProviders(w).map((provider) => describeProvider(w, provider)),
];

export const usesPracticeScript = (w: Workspace, { instanceId }: ModelSelection) =>
  instanceId === practiceInstance.instanceId ||
  isStarter({ instanceId }) ||
  w.simulatedAgents.isReady(instanceId);

/**
 * Returns the selected model and its provider, or undefined if it is not connected. A provider
 * whose last check failed is included, because it may work again.
 */
export function findModel(w: Workspace, { instanceId, model }: ModelSelection) {
  const provider = listProviders(w).find((one) => one.id === instanceId && isConnected(one));
  if (!provider) return undefined;
  const options = selectableModels(provider);
  // A server without a model list may still know the model.
  const option = options.find(({ id }) => id === model) ?? { id: model, label: model };
  return options.length === 0 || options.includes(option) ? { provider, option } : undefined;
}
