import type { Workspace } from '../context';
import { notFound, Refusal } from '../http/refusal';
import type { ModelSelection } from '../wire';
import {
  deleteSecret,
  keepSecret,
  listSecrets,
  openSecret,
  type SecretKind,
} from '../workspace/secrets';
import { apiProviders } from './apiProviders';
import { type Access, listModels, type ModelOption } from './modelServer';
import { practiceInstance } from './practice';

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
  /** What kept it from answering when it was last asked. */
  problem?: string;
}

export interface Provider extends Stored {
  id: string;
  name: string;
  url: string;
  kind: 'own' | 'local' | 'maker';
  hasKey: boolean;
  models: ModelOption[];
}

/** Where the safe keeps a key: that of a maker belongs to the configuration. */
const keyPlace = (id: string) => {
  const maker = apiProviders.find((one) => one.id === id);
  return maker
    ? { kind: 'config' as const, name: `${maker.group}.key` }
    : { kind: 'provider' as const, name: `${id}.key` };
};
const headerName = (id: string, header: string) => `${id}.header.${header.toLowerCase()}`;

function readStored(w: Workspace): Map<string, Stored> {
  const rows = w.db.all<{ id: string; record: string }>(
    'SELECT id, record FROM providers WHERE accountId = ? ORDER BY rowid',
    w.accountId,
  );
  return new Map(rows.map(({ id, record }) => [id, JSON.parse(record)]));
}

function store(w: Workspace, id: string, change: Stored): void {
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
    .filter(({ url }) => !own.some((one) => one.url === url))
    .map((one): Provider => ({ ...one, kind: 'local', hasKey: false }));
  const makers = apiProviders.map(
    (maker): Provider => ({
      models: [],
      ...stored.get(maker.id),
      ...maker,
      kind: 'maker',
      hasKey: hasKey(maker.id),
    }),
  );
  return [...own, ...local, ...makers];
}

export function findProvider(w: Workspace, id: string): Provider {
  const provider = listProviders(w).find((one) => one.id === id);
  if (!provider) throw notFound('instance');
  return provider;
}

function openKept(w: Workspace, kind: SecretKind, name: string): string | undefined {
  const secret = listSecrets(w, kind).find((one) => one.name === name);
  return secret && openSecret(w, kind, secret.id);
}

/** The address with the key and the headers, for the one call that needs them. */
export function accessTo(w: Workspace, { id, url, headers }: Provider): Access {
  const key = keyPlace(id);
  const sent = headers?.enabled ? headers.rows : [];
  const readValue = ({ name, value }: Header) =>
    value ?? openKept(w, 'provider', headerName(id, name)) ?? '';
  return {
    url,
    key: openKept(w, key.kind, key.name),
    headers: Object.fromEntries(sent.map((header) => [header.name, readValue(header)])),
  };
}

const isUsable = ({ kind, hasKey, problem }: Provider) =>
  (kind !== 'maker' || hasKey) && problem === undefined;

const modelsOf = ({ models, chosen }: Provider): ModelOption[] =>
  chosen?.map((id) => models.find((one) => one.id === id) ?? { id, label: id }) ?? models;

/** Asks a server again for its models and remembers what it said. */
export async function refreshProvider(w: Workspace, id: string): Promise<void> {
  const provider = findProvider(w, id);
  if (provider.kind === 'local') return w.localServers.look(true);
  try {
    const models = await listModels(accessTo(w, provider));
    store(w, id, { models, problem: undefined });
  } catch (error) {
    if (error instanceof Refusal) store(w, id, { problem: error.message });
    throw error;
  }
}

function keep(w: Workspace, { kind, name }: { kind: SecretKind; name: string }, value: string) {
  keepSecret(w, { kind, name, value, facts: { bots: 'all' } });
}

function forget(w: Workspace, kind: SecretKind, start: string): void {
  for (const { id, name } of listSecrets(w, kind)) {
    if (name.startsWith(start)) deleteSecret(w, kind, id);
  }
}

const idFor = (w: Workspace, name: string): string => {
  const word =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'server';
  const taken = new Set(listProviders(w).map(({ id }) => id));
  for (let number = 1; ; number += 1) {
    const id = number === 1 ? `own-${word}` : `own-${word}-${number}`;
    if (!taken.has(id)) return id;
  }
};

/** Adds a server of the user's own, once it has answered. */
export async function addServer(
  w: Workspace,
  { name, url, key }: { name: string; url: string; key?: string | undefined },
): Promise<string> {
  const models = await listModels({ url, key });
  return w.db.transaction(() => {
    const id = idFor(w, name);
    store(w, id, { name, url, models });
    if (key) keep(w, keyPlace(id), key);
    return id;
  });
}

export interface ProviderChange {
  url?: string;
  key?: string;
  models?: string[];
  headers?: { enabled: boolean; rows: (Header & { keepExisting?: boolean })[] } | null;
}

export function changeProvider(w: Workspace, id: string, change: ProviderChange): void {
  const provider = findProvider(w, id);
  if (provider.kind !== 'own') throw new Refusal(409, 'read_only', 'This entry cannot be changed.');
  const { url, key, models, headers } = change;
  w.db.transaction(() => {
    if (models) {
      needDefaultStays(provider, models);
      store(w, id, { chosen: models });
    }
    if (url) store(w, id, { url, problem: undefined });
    if (key) keep(w, keyPlace(id), key);
    if (headers === null) {
      store(w, id, { headers: undefined });
      forget(w, 'provider', `${id}.header.`);
    } else if (headers) storeHeaders(w, id, headers);
  });
}

function storeHeaders(
  w: Workspace,
  id: string,
  { enabled, rows }: NonNullable<ProviderChange['headers']>,
) {
  const kept = rows.map(({ name, value, secret, keepExisting }): Header => {
    if (!secret) return { name, value: value ?? '', secret };
    if (!keepExisting) keep(w, { kind: 'provider', name: headerName(id, name) }, value ?? '');
    return { name, secret };
  });
  store(w, id, { headers: { enabled, rows: kept } });
}

/** A model that a bot uses cannot vanish under it. */
function needDefaultStays(provider: Provider, models: string[]): void {
  const [first] = modelsOf(provider);
  if (!first || models.includes(first.id)) return;
  throw new Refusal(409, 'default_model', 'The default model cannot be removed.', 'models');
}

/** Forgets a server with its key; of a maker only the key. */
export function removeProvider(w: Workspace, id: string): void {
  findProvider(w, id);
  w.db.transaction(() => {
    forget(w, keyPlace(id).kind, keyPlace(id).name);
    forget(w, 'provider', `${id}.`);
    w.db.run('DELETE FROM providers WHERE accountId = ? AND id = ?', w.accountId, id);
  });
}

export function describeProvider(provider: Provider) {
  const { id, name, url, kind, hasKey, headers, problem } = provider;
  const options = modelsOf(provider);
  const isOwn = kind !== 'maker';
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
      state: isUsable(provider) ? 'available' : 'unavailable',
      authenticated: isOwn || hasKey,
      ...(problem && { reason: problem }),
    },
    authentication: null,
    models: { default: options[0]?.id ?? '', options },
  };
}

export const listInstances = (w: Workspace) => [
  practiceInstance,
  ...listProviders(w).map(describeProvider),
];

export const isPractice = ({ instanceId }: ModelSelection) =>
  instanceId === practiceInstance.instanceId;

/** The model that a selection names, with the place that has it; nothing when it cannot answer. */
export function findModel(w: Workspace, { instanceId, model }: ModelSelection) {
  const provider = listProviders(w).find((one) => one.id === instanceId && isUsable(one));
  if (!provider) return undefined;
  const options = modelsOf(provider);
  // A server without a list of its models knows them all the same.
  const option = options.find(({ id }) => id === model) ?? { id: model, label: model };
  return options.length === 0 || options.includes(option) ? { provider, option } : undefined;
}

export function needAvailableModel(w: Workspace, selection: ModelSelection): void {
  const isThere = isPractice(selection)
    ? practiceInstance.models.options.some(({ id }) => id === selection.model)
    : findModel(w, selection) !== undefined;
  if (isThere) return;
  throw new Refusal(409, 'model_unavailable', 'This model is not available right now.');
}
