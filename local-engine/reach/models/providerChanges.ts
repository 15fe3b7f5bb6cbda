import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { deleteSecret, keepSecret, listSecrets, type SecretKind } from '../../homes/safe/secrets';
import { fetchFor } from '../neighbours';
import { apiProviders } from './apiProviders';
import { type Access, listModels, type ModelOption, tryKey } from './modelServer';
import {
  accessTo,
  defaultModelOf,
  findProvider,
  type Header,
  headerName,
  isChosen,
  keyPlace,
  listProviders,
  openKept,
  type Provider,
  store,
  tellOfProviders,
} from './providers';
import { askOwnServer } from './refresh';
import { tryModel } from './refusedKeys';

function keep(w: Workspace, { kind, name }: { kind: SecretKind; name: string }, value: string) {
  keepSecret(w, { kind, name, value, facts: { bots: 'all' } });
}

/** Forgets the secrets whose names begin like this, except those that are still needed. */
function forget(w: Workspace, kind: SecretKind, start: string, needed: string[] = []): void {
  for (const { id, name } of listSecrets(w, kind)) {
    if (name.startsWith(start) && !needed.includes(name)) deleteSecret(w, kind, id);
  }
}

/** One that comes back is the same as before, so that its bots go on. */
const idFor = (w: Workspace, name: string, url: string): string => {
  const known = listProviders(w);
  const former = known.find((one) => one.isDisconnected && one.url === url);
  if (former) return former.id;
  const word =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'server';
  const taken = new Set(known.flatMap(({ id, isDisconnected }) => (isDisconnected ? [] : id)));
  for (let number = 1; ; number += 1) {
    const id = number === 1 ? `own-${word}` : `own-${word}-${number}`;
    if (!taken.has(id)) return id;
  }
};

/** What is known of a server that has just answered with this key. */
const working = { problem: undefined, isRefused: undefined, isDisconnected: undefined };

/** The address at which a server lists its models. People often leave out the end of it. */
async function findList(access: Access) {
  const { url } = access;
  const answer = { url, ...(await askOwnServer(access)) };
  if (answer.models.length > 0 || new URL(url).pathname !== '/') return answer;
  const longer = `${url.replace(/\/$/, '')}/v1`;
  const other = await askOwnServer({ ...access, url: longer }).catch(() => answer);
  return other.models.length > 0 ? { ...other, url: longer } : answer;
}

/** What a server says of itself, once it is sure that it takes the key. */
async function askNewServer(access: Access) {
  const answer = await findList(access);
  const { url, software, models } = answer;
  await tryModel({ ...access, url, software }, models[0]?.id);
  return { ...working, ...answer };
}

/** Adds a server of the user's own, once it has answered. */
export async function addServer(
  w: Workspace,
  { name, url, key }: { name: string; url: string; key?: string | undefined },
): Promise<string> {
  const answer = await askNewServer({ url, key, fetch: fetchFor(w) });
  return w.db.transaction(() => {
    const id = idFor(w, name, answer.url);
    store(w, id, { name, ...answer });
    if (key) keep(w, keyPlace(id), key);
    return id;
  });
}

export interface HeaderChange extends Header {
  /** The value that is stored stays. */
  keepExisting: boolean;
}

export interface ProviderChange {
  name?: string;
  url?: string;
  key?: string;
  models?: string[];
  headers?: { enabled: boolean; rows: HeaderChange[] } | null;
}

const siteOf = (url: string) => new URL(url).origin;

/** Changes a server of the user's own. A new address or key must work before it is stored. */
export async function changeProvider(
  w: Workspace,
  id: string,
  { name, url, key, models, headers }: ProviderChange,
): Promise<void> {
  const provider = findProvider(w, id);
  if (provider.kind === 'maker') {
    throw new Refusal(409, 'read_only', 'This entry cannot be changed.');
  }
  const hasMoved = url !== undefined && siteOf(url) !== siteOf(provider.url);
  const moved = { ...provider, ...(url && { url }), ...(hasMoved && withoutSecrets(provider)) };
  const known = accessTo(w, moved);
  // What was meant for one address is never sent to another.
  const access = { ...known, key: key ?? (hasMoved ? undefined : known.key) };
  const answer = url || key ? await askNewServer(access) : undefined;
  w.db.transaction(() => {
    if (models) needDefaultStays(provider, models);
    // One that was found on this computer becomes the user's own with its first change.
    store(w, id, {
      name: name ?? provider.name,
      url: moved.url,
      models: provider.models,
      software: provider.software,
      ...answer,
      ...(models && { chosen: models }),
      ...(hasMoved && { headers: moved.headers }),
    });
    if (hasMoved) forget(w, 'provider', `${id}.`);
    if (key) keep(w, keyPlace(id), key);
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
  const rows = (headers?.rows ?? []).map(({ name, value = '', secret, keepExisting }): Header => {
    const place = { kind: 'provider' as const, name: headerName(id, name) };
    const isKept = keepExisting && openKept(w, place.kind, place.name) !== undefined;
    if (!isKept && value.trim() === '') {
      const text = `The header “${name}” needs a value.`;
      throw new Refusal(400, 'header_without_value', text, 'customHeaders');
    }
    if (!secret) return { name, value, secret };
    if (!isKept) keep(w, place, value);
    return { name, secret };
  });
  const needed = rows.filter(({ secret }) => secret).map(({ name }) => headerName(id, name));
  forget(w, 'provider', headerName(id, ''), needed);
  store(w, id, { headers: headers ? { enabled: headers.enabled, rows } : undefined });
}

/** A model that a bot uses cannot vanish under it. */
function needDefaultStays(provider: Provider, models: string[]): void {
  const first = defaultModelOf(provider);
  if (!first || models.includes(first)) return;
  throw new Refusal(409, 'default_model', 'The default model cannot be removed.', 'models');
}

/** Forgets a server with its key; of a maker, and for bots that go on there later, only the key. */
export function removeProvider(w: Workspace, id: string): void {
  const { kind, name, url, models } = findProvider(w, id);
  w.db.transaction(() => {
    forget(w, keyPlace(id).kind, keyPlace(id).name);
    forget(w, 'provider', `${id}.`);
    w.db.run('DELETE FROM providers WHERE accountId = ? AND id = ?', w.accountId, id);
    tellOfProviders(w);
    if (kind === 'maker') return;
    if (isChosen(w, id)) store(w, id, { name, url, models, isDisconnected: true });
    // A server that runs on this computer would be found again at once.
    const found = w.localServers.found.find((one) => one.url === url);
    if (found) store(w, found.id, { isHidden: true });
  });
}

/** Tries the key of a maker; gives its models. */
export async function tryMakerKey(
  w: Workspace,
  maker: (typeof apiProviders)[number],
  key: string,
): Promise<ModelOption[]> {
  const access = { url: w.settings.makersUrl ?? maker.url, protocol: maker.protocol, key };
  if (maker.keyPath) await tryKey(access, maker.keyPath);
  return listModels(access);
}

/**
 * Looks at the keys of makers in a change of the configuration before it is stored: one that its
 * maker refuses never takes the place of one that works. Gives what to store once it is saved.
 */
export async function checkMakerKeys(
  w: Workspace,
  change: Record<string, unknown>,
): Promise<() => void> {
  const news = apiProviders.flatMap((maker) => {
    const { key } = (change[maker.group] ?? {}) as { key?: unknown };
    return typeof key === 'string' ? [{ maker, key: key.trim() }] : [];
  });
  const answers = await Promise.all(
    news.map(async ({ maker, key }) => {
      if (!key) return { id: maker.id, models: [] };
      try {
        return { id: maker.id, models: await tryMakerKey(w, maker, key) };
      } catch (error) {
        if (!(error instanceof Refusal) || error.code === 'key_refused') throw error;
        return { id: maker.id, problem: error.message };
      }
    }),
  );
  return () => {
    for (const { id, ...answer } of answers) store(w, id, { ...working, ...answer });
  };
}
