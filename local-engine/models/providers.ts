import { phrase } from '../bot/language';
import type { Workspace } from '../context';
import { notFound, Refusal } from '../http/refusal';
import { readAllowance } from '../starter/allowance';
import { isStarter, starterInstance } from '../starter/instance';
import type { ModelSelection } from '../wire';
import { listSecrets, openSecret, type SecretKind } from '../workspace/secrets';
import { apiProviders } from './apiProviders';
import { withLevels } from './levels';
import { findSoftware, type Software } from './localWindow';
import { type Access, listModels, type ModelOption } from './modelServer';
import { practiceInstance } from './practice';
import type { Protocol } from './protocols';

export interface Header {
  name: string;
  /** Absent for a secret one: its value lies in the safe. */
  value?: string;
  secret: boolean;
}

/** What is stored of a server: for one of the user's own all of it, for a maker only its models. */
interface Stored {
  name?: string;
  url?: string;
  models?: ModelOption[];
  /** The only models that the user wants to see, in this order. */
  chosen?: string[];
  headers?: { enabled: boolean; rows: Header[] };
  software?: Software;
  /** What kept it from answering when it was last asked. */
  problem?: string;
  /** The user does not want a server that was found on this computer. */
  isHidden?: true;
}

export interface Provider extends Stored {
  id: string;
  name: string;
  url: string;
  kind: 'own' | 'local' | 'maker';
  hasKey: boolean;
  models: ModelOption[];
  protocol?: Protocol;
  favourite?: RegExp;
}

/** Where the safe keeps a key: that of a maker belongs to the configuration. */
export const keyPlace = (id: string) => {
  const maker = apiProviders.find((one) => one.id === id);
  return maker
    ? { kind: 'config' as const, name: `${maker.group}.key` }
    : { kind: 'provider' as const, name: `${id}.key` };
};
export const headerName = (id: string, header: string) => `${id}.header.${header.toLowerCase()}`;

function readStored(w: Workspace): Map<string, Stored> {
  const rows = w.db.all<{ id: string; record: string }>(
    'SELECT id, record FROM providers WHERE accountId = ? ORDER BY rowid',
    w.accountId,
  );
  return new Map(rows.map(({ id, record }) => [id, JSON.parse(record)]));
}

export function store(w: Workspace, id: string, change: Stored): void {
  const record = JSON.stringify({ ...readStored(w).get(id), ...change });
  w.db.run(
    `INSERT INTO providers (accountId, id, record) VALUES (?, ?, ?)
      ON CONFLICT (accountId, id) DO UPDATE SET record = excluded.record`,
    w.accountId,
    id,
    record,
  );
}

/** Every place that has models, or would have with a key. */
export function listProviders(w: Workspace): Provider[] {
  const stored = readStored(w);
  const keys = [...listSecrets(w, 'config'), ...listSecrets(w, 'provider')];
  const hasKey = (id: string) => keys.some(({ name }) => name === keyPlace(id).name);
  const own = [...stored].flatMap(([id, one]): Provider[] => {
    const { name, url, models = [] } = one;
    if (!name || !url) return [];
    return [{ ...one, id, name, url, models, kind: 'own', hasKey: hasKey(id) }];
  });
  const local = w.localServers.found
    .filter(({ id, url }) => !stored.get(id)?.isHidden && !own.some((one) => one.url === url))
    .map((one): Provider => ({ ...one, kind: 'local', hasKey: false }));
  const makers = apiProviders.map(({ models: known = [], contextWindow, ...maker }): Provider => {
    const { models = [], problem } = stored.get(maker.id) ?? {};
    const listed = models.length > 0 ? models : known.map((id) => ({ id, label: id }));
    return {
      ...maker,
      ...(problem && { problem }),
      url: w.settings.makersUrl ?? maker.url,
      models: listed.map((model) => ({ ...(contextWindow && { contextWindow }), ...model })),
      kind: 'maker',
      hasKey: hasKey(maker.id),
    };
  });
  return [...own, ...local, ...makers];
}

export function findProvider(w: Workspace, id: string): Provider {
  const provider = listProviders(w).find((one) => one.id === id);
  if (!provider) throw notFound('instance');
  return provider;
}

export function openKept(w: Workspace, kind: SecretKind, name: string): string | undefined {
  const secret = listSecrets(w, kind).find((one) => one.name === name);
  return secret && openSecret(w, kind, secret.id);
}

/** The address with the key and the headers, for the one call that needs them. */
export function accessTo(w: Workspace, provider: Provider): Access {
  const { id, url, headers, protocol, software } = provider;
  const key = keyPlace(id);
  const sent = headers?.enabled ? headers.rows : [];
  const readValue = ({ name, value }: Header) =>
    value ?? openKept(w, 'provider', headerName(id, name)) ?? '';
  return {
    url,
    protocol,
    software,
    key: openKept(w, key.kind, key.name),
    headers: Object.fromEntries(sent.map((header) => [header.name, readValue(header)])),
  };
}

const isConnected = ({ kind, hasKey }: Provider) => kind !== 'maker' || hasKey;

const modelsOf = ({ url, models, chosen }: Provider): ModelOption[] =>
  (chosen?.map((id) => models.find((one) => one.id === id) ?? { id, label: id }) ?? models).map(
    (option) => withLevels(url, option),
  );

/** What a server of the user's own says of itself. */
export async function askOwnServer(access: Access, within?: number) {
  const models = await listModels(access, within);
  return { models, software: await findSoftware(access) };
}

/** Asks a server again for its models and remembers what it said. */
export async function refreshProvider(w: Workspace, id: string, within?: number): Promise<void> {
  if (id === practiceInstance.instanceId) return;
  const provider = findProvider(w, id);
  if (provider.kind === 'local') return w.localServers.look(true);
  const access = accessTo(w, provider);
  try {
    const answer =
      provider.kind === 'own'
        ? await askOwnServer(access, within)
        : { models: await listModels(access, within) };
    // It may have been removed meanwhile.
    if (findProvider(w, id).url === provider.url) store(w, id, { ...answer, problem: undefined });
  } catch (error) {
    if (error instanceof Refusal) store(w, id, { problem: error.message });
    throw error;
  }
}

const HASTE = 3000;

/** Asks again whatever may have changed since: the user's own servers, and those that failed. */
export async function refreshAll(w: Workspace): Promise<void> {
  const asked = listProviders(w).filter(
    ({ kind, hasKey, problem }) => kind === 'own' || (hasKey && problem !== undefined),
  );
  await Promise.all([
    w.localServers.look(true),
    ...asked.map(({ id }) => refreshProvider(w, id, HASTE).catch(() => {})),
  ]);
}

/** The model that a bot gets when it is moved there. */
export function defaultModelOf(provider: Provider): string {
  const options = modelsOf(provider);
  const favourite = options.find(({ id }) => provider.favourite?.test(id));
  return (favourite ?? options[0])?.id ?? '';
}

function describeProvider(w: Workspace, provider: Provider) {
  const { id, name, url, kind, hasKey, headers, problem } = provider;
  const isOwn = kind !== 'maker';
  const reason = isOwn || hasKey ? problem : 'It answers as soon as it has your API key.';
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
      state: isConnected(provider) && !problem ? 'available' : 'unavailable',
      authenticated: isOwn || hasKey,
      ...(reason && { reason: phrase(w, reason) }),
    },
    authentication: null,
    models: { default: defaultModelOf(provider), options: modelsOf(provider) },
  };
}

/** Those that answer with the practice script. */
const practiceInstances = (w: Workspace) =>
  readAllowance(w) ? [practiceInstance, starterInstance] : [practiceInstance];

export const listInstances = (w: Workspace) => [
  ...practiceInstances(w),
  ...w.agents.describe(),
  ...listProviders(w).map((provider) => describeProvider(w, provider)),
];

export const isPractice = (w: Workspace, { instanceId }: ModelSelection) =>
  instanceId === practiceInstance.instanceId ||
  isStarter({ instanceId }) ||
  w.agents.isReady(instanceId);

/**
 * The model that a selection names, with the place that has it; nothing when it is not connected.
 * A place that failed before may answer by now.
 */
export function findModel(w: Workspace, { instanceId, model }: ModelSelection) {
  const provider = listProviders(w).find((one) => one.id === instanceId && isConnected(one));
  if (!provider) return undefined;
  const options = modelsOf(provider);
  // A server without a list of its models knows them all the same.
  const option = options.find(({ id }) => id === model) ?? { id: model, label: model };
  return options.length === 0 || options.includes(option) ? { provider, option } : undefined;
}

export function needAvailableModel(w: Workspace, selection: ModelSelection): void {
  const { instanceId, model } = selection;
  const played =
    practiceInstances(w).find((one) => one.instanceId === instanceId) ??
    (w.agents.isReady(instanceId) ? practiceInstance : undefined);
  const found = findModel(w, selection);
  const isThere = played
    ? played.models.options.some(({ id }) => id === model)
    : found !== undefined && !found.provider.problem;
  if (isThere) return;
  throw new Refusal(409, 'model_unavailable', 'This model is not available right now.');
}
