import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import {
  deleteSecret,
  listSecrets,
  type SecretKind,
  saveSecret,
} from '../../workspaces/vault/secrets';
import { fetchFor } from '../networkAccess';
import { apiProviders } from './apiProviders';
import { checkKeyWithModel } from './keyChecks';
import { checkKey, listModels, type ModelOption, type ModelServerAccess } from './modelServer';
import {
  type CustomHeader,
  defaultModelOf,
  findProvider,
  headerName,
  isProviderInUse,
  keyLocation,
  listProviders,
  modelServerAccess,
  type Provider,
  publishProviders,
  readSecretByName,
  saveProvider,
} from './providers';
import { inspectServer } from './refreshProviders';

function saveProviderSecret(
  w: Workspace,
  { kind, name }: { kind: SecretKind; name: string },
  value: string,
) {
  saveSecret(w, { kind, name, value, facts: { bots: 'all' } });
}

/** Deletes the secrets whose names begin with `prefix`, except those in `needed`. */
function deleteSecrets(
  w: Workspace,
  kind: SecretKind,
  prefix: string,
  needed: string[] = [],
): void {
  for (const { id, name } of listSecrets(w, kind)) {
    if (name.startsWith(prefix) && !needed.includes(name)) deleteSecret(w, kind, id);
  }
}

/**
 * Returns an ID for a server. One that is connected again gets its old ID, so that its bots
 * continue to work.
 */
const chooseProviderId = (w: Workspace, name: string, url: string): string => {
  const known = listProviders(w);
  const former = known.find((one) => one.isDisconnected && one.url === url);
  if (former) return former.id;
  const slug =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'server';
  const taken = new Set(known.flatMap(({ id, isDisconnected }) => (isDisconnected ? [] : id)));
  for (let number = 1; ; number += 1) {
    const id = number === 1 ? `own-${slug}` : `own-${slug}-${number}`;
    if (!taken.has(id)) return id;
  }
};

/** Removes the recorded problems of a server. Used after it has accepted a key. */
const healthyState = { problem: undefined, isRefused: undefined, isDisconnected: undefined };

/**
 * Finds the address at which a server lists its models. Users often leave out the `/v1` at its
 * end.
 */
async function findModelList(access: ModelServerAccess) {
  const { url } = access;
  const server = { url, ...(await inspectServer(access)) };
  if (server.models.length > 0 || new URL(url).pathname !== '/') return server;
  const urlWithVersion = `${url.replace(/\/$/, '')}/v1`;
  const other = await inspectServer({ ...access, url: urlWithVersion }).catch(() => server);
  return other.models.length > 0 ? { ...other, url: urlWithVersion } : server;
}

/** Returns the models and software of a server after it has accepted the key. */
async function checkNewServer(access: ModelServerAccess) {
  const answer = await findModelList(access);
  const { url, software, models } = answer;
  await checkKeyWithModel({ ...access, url, software }, models[0]?.id);
  return { ...healthyState, ...answer };
}

/** Adds a server of the user's own if it responds and accepts the key. */
export async function addServer(
  w: Workspace,
  { name, url, key }: { name: string; url: string; key?: string | undefined },
): Promise<string> {
  const answer = await checkNewServer({ url, key, fetch: fetchFor(w) });
  return w.db.transaction(() => {
    const id = chooseProviderId(w, name, answer.url);
    saveProvider(w, id, { name, ...answer });
    if (key) saveProviderSecret(w, keyLocation(id), key);
    return id;
  });
}

export interface HeaderChange extends CustomHeader {
  /**
   * The header keeps its stored value, because the client never receives that value and cannot
   * send it.
   */
  keepExisting: boolean;
}

export interface ProviderChange {
  name?: string;
  url?: string;
  key?: string;
  models?: string[];
  headers?: { enabled: boolean; rows: HeaderChange[] } | null;
}

const originOf = (url: string) => new URL(url).origin;

/** Changes a server of the user's own. A new address or key must work before it is stored. */
export async function changeProvider(
  w: Workspace,
  id: string,
  { name, url, key, models, headers }: ProviderChange,
): Promise<void> {
  const provider = findProvider(w, id);
  if (provider.kind === 'maker') {
    throw new ApiError(409, 'read_only', 'This entry cannot be changed.');
  }
  const hasMoved = url !== undefined && originOf(url) !== originOf(provider.url);
  const moved = { ...provider, ...(url && { url }), ...(hasMoved && withoutSecrets(provider)) };
  const known = modelServerAccess(w, moved);
  // The key for one host must never be sent to another.
  const access = { ...known, key: key ?? (hasMoved ? undefined : known.key) };
  const answer = url || key ? await checkNewServer(access) : undefined;
  w.db.transaction(() => {
    if (models) requireDefaultModel(provider, models);
    // A server that was found on this computer becomes the user's own with its first change.
    saveProvider(w, id, {
      name: name ?? provider.name,
      url: moved.url,
      models: provider.models,
      software: provider.software,
      ...answer,
      ...(models && { chosen: models }),
      ...(hasMoved && { headers: moved.headers }),
    });
    if (hasMoved) deleteSecrets(w, 'provider', `${id}.`);
    if (key) saveProviderSecret(w, keyLocation(id), key);
    if (headers !== undefined) storeHeaders(w, id, headers);
  });
}

const withoutSecrets = ({ headers }: Provider): Pick<Provider, 'headers'> => ({
  headers: headers && { ...headers, rows: headers.rows.filter(({ secret }) => !secret) },
});

function storeHeaders(
  w: Workspace,
  id: string,
  headers: NonNullable<ProviderChange['headers']> | null,
) {
  const rows = (headers?.rows ?? []).map(
    ({ name, value = '', secret, keepExisting }): CustomHeader => {
      const secretLocation = { kind: 'provider' as const, name: headerName(id, name) };
      const isKept =
        keepExisting && readSecretByName(w, secretLocation.kind, secretLocation.name) !== undefined;
      if (!isKept && value.trim() === '') {
        const text = `The header “${name}” needs a value.`;
        throw new ApiError(400, 'header_without_value', text, 'customHeaders');
      }
      if (!secret) return { name, value, secret };
      if (!isKept) saveProviderSecret(w, secretLocation, value);
      return { name, secret };
    },
  );
  const needed = rows.filter(({ secret }) => secret).map(({ name }) => headerName(id, name));
  deleteSecrets(w, 'provider', headerName(id, ''), needed);
  saveProvider(w, id, { headers: headers ? { enabled: headers.enabled, rows } : undefined });
}

/**
 * Throws if the selected models do not include the default one. Bots without a model of their own
 * use it.
 */
function requireDefaultModel(provider: Provider, models: string[]): void {
  const first = defaultModelOf(provider);
  if (!first || models.includes(first)) return;
  throw new ApiError(409, 'default_model', 'The default model cannot be removed.', 'models');
}

/**
 * Deletes a server and its key. An API provider only loses its key, and a server that bots still
 * use stays as disconnected.
 */
export function removeProvider(w: Workspace, id: string): void {
  const { kind, name, url, models } = findProvider(w, id);
  w.db.transaction(() => {
    deleteSecrets(w, keyLocation(id).kind, keyLocation(id).name);
    deleteSecrets(w, 'provider', `${id}.`);
    w.db.run('DELETE FROM providers WHERE accountId = ? AND id = ?', w.accountId, id);
    publishProviders(w);
    if (kind === 'maker') return;
    if (isProviderInUse(w, id)) saveProvider(w, id, { name, url, models, isDisconnected: true });
    // The search for servers on this computer would add it again at once, so it is hidden.
    const found = w.localServers.found.find((one) => one.url === url);
    if (found) saveProvider(w, found.id, { isHidden: true });
  });
}

/** Checks the key of an API provider and returns its models. */
export async function checkProviderKey(
  w: Workspace,
  provider: (typeof apiProviders)[number],
  key: string,
): Promise<ModelOption[]> {
  const access = {
    url: w.settings.testProviderUrl ?? provider.url,
    protocol: provider.protocol,
    key,
  };
  if (provider.keyPath) await checkKey(access, provider.keyPath);
  return listModels(access);
}

/**
 * Checks the API keys in a configuration change before it is stored, so that a rejected key never
 * replaces a working one. Returns a function that stores the results after the change is saved.
 */
export async function checkProviderKeys(
  w: Workspace,
  change: Record<string, unknown>,
): Promise<() => void> {
  const newKeys = apiProviders.flatMap((maker) => {
    const { key } = (change[maker.configGroup] ?? {}) as { key?: unknown };
    return typeof key === 'string' ? [{ maker, key: key.trim() }] : [];
  });
  const results = await Promise.all(
    newKeys.map(async ({ maker, key }) => {
      if (!key) return { id: maker.id, models: [] };
      try {
        return { id: maker.id, models: await checkProviderKey(w, maker, key) };
      } catch (error) {
        if (!(error instanceof ApiError) || error.code === 'key_refused') throw error;
        return { id: maker.id, problem: error.message };
      }
    }),
  );
  return () => {
    for (const { id, ...answer } of results) saveProvider(w, id, { ...healthyState, ...answer });
  };
}
