import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { MAX_APP_STATE_BYTES } from '../../engine/sandbox/maxAppState';
import { artifactHash } from '../canvas/artifacts';
import { byteLength } from './measures';

const operations = ['get', 'set', 'keys', 'clear'] as const;
export type StateOperation = (typeof operations)[number];

export const isStateOperation = (value: unknown): value is StateOperation =>
  operations.includes(value as StateOperation);

export interface StateRequest {
  op: StateOperation;
  key: string | null;
  /** JSON text; null removes the key. */
  value: string | null;
}

export type StateResult = { ok: true; value: unknown } | { ok: false; error: string };

/** Whether an opener may vouch for this key. */
export const isTrustedStateKey = (key: unknown): key is string =>
  typeof key === 'string' && /^(t:[a-z0-9]{1,40}|app:[\w.-]{1,80})$/.test(key);

/** Names the app: apps of one thread and kind that began with the same version share their state. */
export function canvasStateKey(
  threadKey: string,
  kind: string,
  firstArtifactId: string,
  trustedKey?: string | null,
): string {
  if (isTrustedStateKey(trustedKey)) return trustedKey;
  return `t:${artifactHash(`${threadKey}|${kind}|${firstArtifactId}`)}`;
}

/** The key under which an account keeps the state of an app. */
export function accountStateKey(accountId: string | null | undefined, appKey: string): string {
  const account = (accountId ?? '')
    .trim()
    .replace(/[^\w.-]/g, '_')
    .slice(0, 64);
  return `${account || 'anon'}:${appKey}`;
}

type Values = Map<string, unknown>;

const storageKey = (stateKey: string) => `tolva.canvas.state.seq78.${stateKey}`;

/** Takes the place of a device storage that is switched off. */
const inMemory = new Map<string, Values>();
let hasStorage: boolean | undefined;

/** Whether the device keeps anything at all: an entry without a letter fits into a full storage. */
export function isStorageUsable(): boolean {
  if (hasStorage === undefined) {
    hasStorage = deviceStorage.write('', '');
    deviceStorage.remove('');
  }
  return hasStorage;
}

function load(stateKey: string): Values {
  if (!isStorageUsable()) return new Map(inMemory.get(stateKey));
  const stored = readJson(deviceStorage, storageKey(stateKey));
  const isUsable = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
  return new Map(isUsable ? Object.entries(stored) : []);
}

function save(stateKey: string, values: Values): boolean {
  const text = JSON.stringify(Object.fromEntries(values));
  if (byteLength(text) > MAX_APP_STATE_BYTES) return false;
  if (isStorageUsable()) return deviceStorage.write(storageKey(stateKey), text);
  inMemory.set(stateKey, values);
  return true;
}

/** Begins with what was kept under another key, unless something was kept here before. */
export function adoptState(otherKey: string, stateKey: string): void {
  if (readJson(deviceStorage, storageKey(stateKey)) !== null) return;
  const values = load(otherKey);
  if (values.size > 0) save(stateKey, values);
}

function parseValue(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : null;
  } catch {
    return null;
  }
}

/** Runs one request of an app on what it keeps on this device. */
export function canvasStateOp(stateKey: string, { op, key, value }: StateRequest): StateResult {
  const values = load(stateKey);
  switch (op) {
    case 'get':
      return { ok: true, value: key ? parseValue(values.get(key)) : null };
    case 'keys':
      return { ok: true, value: [...values.keys()] };
    case 'clear':
      return save(stateKey, new Map())
        ? { ok: true, value: null }
        : { ok: false, error: 'storage' };
    case 'set':
      if (!key) return { ok: false, error: 'bad-key' };
      if (value === null) values.delete(key);
      else values.set(key, value);
      return save(stateKey, values) ? { ok: true, value: null } : { ok: false, error: 'quota' };
    default:
      return { ok: false, error: 'bad-op' };
  }
}
