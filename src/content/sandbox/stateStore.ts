import { byteLength } from '../../engine/byteLength';
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { MAX_APP_STATE_BYTES } from '../../engine/sandbox/maxAppState';
import { artifactHash } from '../canvas/artifacts';

const operations = ['get', 'set', 'keys', 'clear'] as const;
export type StateOperation = (typeof operations)[number];

export const isStateOperation = (value: unknown): value is StateOperation =>
  operations.includes(value as StateOperation);

export interface StateRequest {
  op: StateOperation;
  key: string | null;
  /** The value as JSON. Null removes the key. */
  value: string | null;
}

export type StateResult = { ok: true; value: unknown } | { ok: false; error: string };

/** Whether the key has a valid format for an app's state. */
export const isTrustedStateKey = (key: unknown): key is string =>
  typeof key === 'string' && /^(t:[a-z0-9]{1,40}|app:[\w.-]{1,80})$/.test(key);

/**
 * Returns the state key of an app. Artifacts of one thread and kind with the same first version
 * share their state.
 */
export function canvasStateKey(
  threadKey: string,
  kind: string,
  firstArtifactId: string,
  trustedKey?: string | null,
): string {
  if (isTrustedStateKey(trustedKey)) return trustedKey;
  return `t:${artifactHash(`${threadKey}|${kind}|${firstArtifactId}`)}`;
}

/** Returns the storage key for the state of an app in this account. */
export function accountStateKey(accountId: string | null | undefined, appKey: string): string {
  const account = (accountId ?? '')
    .trim()
    .replace(/[^\w.-]/g, '_')
    .slice(0, 64);
  return `${account || 'anon'}:${appKey}`;
}

type Values = Map<string, unknown>;

const storageKey = (stateKey: string) => `tolva.canvas.state.seq78.${stateKey}`;

/**
 * The state of each app by its key, if the device storage is unavailable. It is lost when the
 * page closes.
 */
const memoryState = new Map<string, Values>();
let hasStorage: boolean | undefined;

/**
 * Whether the device storage is available. The test entry is empty, so that it also works if the
 * storage is full.
 */
export function isStorageUsable(): boolean {
  if (hasStorage === undefined) {
    hasStorage = deviceStorage.write('', '');
    deviceStorage.remove('');
  }
  return hasStorage;
}

function loadValues(stateKey: string): Values {
  if (!isStorageUsable()) return new Map(memoryState.get(stateKey));
  const stored = readJson(deviceStorage, storageKey(stateKey));
  const isUsable = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
  return new Map(isUsable ? Object.entries(stored) : []);
}

function saveValues(stateKey: string, values: Values): boolean {
  const text = JSON.stringify(Object.fromEntries(values));
  if (byteLength(text) > MAX_APP_STATE_BYTES) return false;
  if (isStorageUsable()) return deviceStorage.write(storageKey(stateKey), text);
  memoryState.set(stateKey, values);
  return true;
}

/** Copies the state from another key, unless this key already has a state. */
export function copyStateIfEmpty(otherKey: string, stateKey: string): void {
  if (readJson(deviceStorage, storageKey(stateKey)) !== null) return;
  const values = loadValues(otherKey);
  if (values.size > 0) saveValues(stateKey, values);
}

function parseValue(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : null;
  } catch {
    return null;
  }
}

/** Reads or changes the stored state of an app, as the app has requested. */
export function canvasStateOp(stateKey: string, { op, key, value }: StateRequest): StateResult {
  const values = loadValues(stateKey);
  switch (op) {
    case 'get':
      return { ok: true, value: key ? parseValue(values.get(key)) : null };
    case 'keys':
      return { ok: true, value: [...values.keys()] };
    case 'clear':
      return saveValues(stateKey, new Map())
        ? { ok: true, value: null }
        : { ok: false, error: 'storage' };
    case 'set':
      if (!key) return { ok: false, error: 'bad-key' };
      if (value === null) values.delete(key);
      else values.set(key, value);
      return saveValues(stateKey, values)
        ? { ok: true, value: null }
        : { ok: false, error: 'quota' };
    default:
      return { ok: false, error: 'bad-op' };
  }
}
