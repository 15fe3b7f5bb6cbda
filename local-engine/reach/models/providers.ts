import { notFound } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import type { Measured } from '../../bot/turn/measured';
import type { Workspace } from '../../context';
import { listSecrets, openSecret, type SecretKind } from '../../homes/safe/secrets';
import { ownsComputer } from '../../people/access';
import type { ModelSelection } from '../../wire';
import { fetchFor } from '../neighbours';
import { readAllowance } from '../starter/allowance';
import { isStarter, starterInstance } from '../starter/instance';
import { apiProviders, favouriteAt } from './apiProviders';
import { versionOf, withLevels } from './levels';
import type { Software } from './localWindow';
import { type Access, canTalk, type ModelOption } from './modelServer';
import { describePractice, practiceInstance } from './practice';
import type { Manner } from './protocols';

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
  /** When it last told its models. */
  listedAt?: number;
  /** It has refused to answer with this key, whatever its list of models says. */
  isRefused?: boolean;
  /** The user has disconnected it. Its name and address stay for the bots that have chosen it. */
  isDisconnected?: boolean;
  /** The user does not want a server that was found on this computer. */
  isHidden?: true;
  /** Bots have been able to choose it before. */
  wasReady?: true;
  /** What it has told of its models by its answers. */
  measured?: Record<string, Measured>;
}

export interface Provider extends Stored {
  id: string;
  name: string;
  url: string;
  kind: 'own' | 'local' | 'maker';
  hasKey: boolean;
  models: ModelOption[];
  protocol?: Manner;
  favourite?: RegExp | undefined;
  /** Where a key is tried, if the list of models is open to everybody. */
  keyPath?: string;
}

/** Where the safe keeps a key: that of a maker belongs to the configuration. */
export const keyPlace = (id: string) => {
  const maker = apiProviders.find((one) => one.id === id);
  return maker
    ? { kind: 'config' as const, name: `${maker.group}.key` }
    : { kind: 'provider' as const, name: `${id}.key` };
};
export const headerName = (id: string, header: string) => `${id}.header.${header.toLowerCase()}`;

export function readStored(w: Workspace): Map<string, Stored> {
  const rows = w.db.all<{ id: string; record: string }>(
    'SELECT id, record FROM providers WHERE accountId = ? ORDER BY rowid',
    w.accountId,
  );
  return new Map(rows.map(({ id, record }) => [id, JSON.parse(record)]));
}

export const tellOfProviders = (w: Workspace) =>
  w.events.publish(w.accountId, { kind: 'instances' });

export function store(w: Workspace, id: string, change: Stored): void {
  const before = readStored(w).get(id);
  const record = JSON.stringify({ ...before, ...change });
  if (record === JSON.stringify(before)) return;
  w.db.run(
    `INSERT INTO providers (accountId, id, record) VALUES (?, ?, ?)
      ON CONFLICT (accountId, id) DO UPDATE SET record = excluded.record`,
    w.accountId,
    id,
    record,
  );
  tellOfProviders(w);
}

/** Whether a bot or a thread is set to answer with models from there. */
export const isChosen = (w: Workspace, id: string): boolean =>
  ['bots', 'threads'].some((table) => {
    const place = "record ->> '$.modelSelection.instanceId'";
    const sql = `SELECT 1 FROM ${table} WHERE accountId = ? AND ${place} = ?`;
    return w.db.first(sql, w.accountId, id) !== undefined;
  });

/** Every place that has models, or would have with a key. */
export function listProviders(w: Workspace): Provider[] {
  const stored = readStored(w);
  const keys = [...listSecrets(w, 'config'), ...listSecrets(w, 'provider')];
  const hasKey = (id: string) => keys.some(({ name }) => name === keyPlace(id).name);
  const own = [...stored].flatMap(([id, one]): Provider[] => {
    const { name, url, models = [], isDisconnected } = one;
    if (!name || !url || (isDisconnected && !isChosen(w, id))) return [];
    const favourite = favouriteAt(url);
    return [{ ...one, id, name, url, models, favourite, kind: 'own', hasKey: hasKey(id) }];
  });
  const local = (ownsComputer(w) ? w.localServers.found : [])
    .filter(({ id, url }) => !stored.get(id)?.isHidden && !own.some((one) => one.url === url))
    .map((one): Provider => ({ ...one, kind: 'local', hasKey: false }));
  const makers = apiProviders.map(({ models: known = [], contextWindow, ...maker }): Provider => {
    const { models = [], problem, isRefused, listedAt, measured } = stored.get(maker.id) ?? {};
    const listed = models.length > 0 ? models : known.map((id) => ({ id, label: id }));
    return {
      ...maker,
      ...(problem && { problem }),
      ...(isRefused && { isRefused }),
      ...(listedAt && { listedAt }),
      ...(measured && { measured }),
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
    fetch: fetchFor(w),
    key: openKept(w, key.kind, key.name),
    headers: Object.fromEntries(sent.map((header) => [header.name, readValue(header)])),
  };
}

export const isConnected = ({ kind, hasKey, isDisconnected }: Provider): boolean =>
  kind === 'maker' ? hasKey : !isDisconnected;

const modelsOf = ({ url, models, chosen }: Provider): ModelOption[] =>
  (chosen?.map((id) => models.find((one) => one.id === id) ?? { id, label: id }) ?? models).map(
    (option) => withLevels(url, option),
  );

/** The model that a bot gets when it is moved there. */
export function defaultModelOf(provider: Provider): string {
  const options = modelsOf(provider);
  const [newest] = options
    .filter(({ id }) => provider.favourite?.test(id))
    .toSorted((one, other) => versionOf(other.id) - versionOf(one.id));
  return (newest ?? options[0])?.id ?? '';
}

export const refusedKeyText = ({ kind }: Provider): string =>
  kind === 'maker'
    ? 'The provider does not accept the saved key. Enter a new one.'
    : 'The server does not accept the saved key. Check the address and enter the key again.';

/** Why a place cannot answer now, and what helps. */
export function troubleOf(provider: Provider): string | undefined {
  const { isDisconnected, isRefused, problem } = provider;
  if (isDisconnected) return 'You have disconnected it. Its bots go on once it is back.';
  if (!isConnected(provider)) return 'It answers as soon as it has your API key.';
  return isRefused ? refusedKeyText(provider) : problem;
}

/** Those of the user's own that can answer now. */
export const listReady = (w: Workspace): Provider[] =>
  listProviders(w).filter((one) => {
    const model = defaultModelOf(one);
    return !troubleOf(one) && model !== '' && canTalk(model);
  });

/** With what it does not take: its server says so beforehand, or has refused it lately. */
function withLacks(w: Workspace, { measured }: Provider, option: ModelOption): ModelOption {
  const { lacks = [], until = 0 } = measured?.[option.id] ?? {};
  if (lacks.length === 0 || until <= w.clock.now()) return option;
  return { ...option, lacks: [...new Set([...(option.lacks ?? []), ...lacks])] };
}

function describeProvider(w: Workspace, provider: Provider) {
  const { id, name, url, kind, hasKey, headers, isDisconnected } = provider;
  const isOwn = kind !== 'maker';
  const trouble = troubleOf(provider);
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
      state: trouble ? 'unavailable' : 'available',
      authenticated: isOwn || hasKey,
      ...(isDisconnected && { missing: true }),
      ...(trouble && { reason: phrase(w, trouble) }),
    },
    authentication: null,
    models: {
      default: defaultModelOf(provider),
      options: modelsOf(provider).map((option) => withLacks(w, provider, option)),
    },
  };
}

/** Those that answer with the practice script. */
export const practiceInstances = (w: Workspace) =>
  readAllowance(w) ? [describePractice(w), starterInstance] : [describePractice(w)];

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
