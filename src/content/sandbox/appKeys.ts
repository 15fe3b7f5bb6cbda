import { deviceStorage, readJson } from '../../engine/deviceStorage';
import type { CanvasArtifact } from '../canvas/artifacts';
import { accountStateKey, adoptState, canvasStateKey, isTrustedStateKey } from './stateStore';
import { versionsOf } from './versionsOf';

const KEY = 'tolva.canvas.apps';
/** From the time when all pages of a thread counted as one app. */
const SHARED_KEY = 'tolva.canvas.app-keys';
const MOST_KEPT = 500;

function readKeys(storageKey: string): Map<string, string> {
  const stored = readJson(deviceStorage, storageKey);
  const pairs: unknown[] = Array.isArray(stored) ? stored : [];
  return new Map(
    pairs.filter(
      (pair): pair is [string, string] => Array.isArray(pair) && pair.every(isTrustedStateKey),
    ),
  );
}

const findKey = (keys: Map<string, string>, names: string[]): string | undefined =>
  keys.get(names.find((name) => keys.has(name)) ?? '');

interface ShownApp {
  threadKey: string;
  accountId: string | null;
  artifact: CanvasArtifact;
  /** All of its kind in the thread, the oldest first. */
  artifacts: CanvasArtifact[];
}

/**
 * The key under which an app is kept. Newer versions push the first one out of the list and older
 * messages bring others in front of it, so every version remembers the key that it once had:
 * otherwise the app would seem to have lost what it kept.
 */
export function findAppKey({ threadKey, accountId, artifact, artifacts }: ShownApp): string {
  const versions = versionsOf(artifact, artifacts);
  for (const { trustedStateKey78: key } of [artifact, ...versions]) {
    if (isTrustedStateKey(key)) return key;
  }

  const names = versions.map(({ id }) => canvasStateKey(threadKey, artifact.kind, id));
  const known = readKeys(KEY);
  const at = versions.findIndex(({ id }) => id === artifact.id);
  // Its own, or else that of the version before it.
  const nearest = [...names.slice(0, at + 1).reverse(), ...names.slice(at + 1)];
  const shared = findKey(readKeys(SHARED_KEY), names);
  const isOnlyApp = versions.length === artifacts.length;
  const ownKey = names[0] ?? canvasStateKey(threadKey, artifact.kind, '');
  const appKey = findKey(known, nearest) ?? (isOnlyApp ? shared : undefined) ?? ownKey;
  if (names.some((name) => !known.has(name))) {
    for (const name of names) if (!known.has(name)) known.set(name, appKey);
    deviceStorage.write(KEY, JSON.stringify([...known].slice(-MOST_KEPT)));
  }
  if (shared && shared !== appKey) {
    adoptState(accountStateKey(accountId, shared), accountStateKey(accountId, appKey));
  }
  return appKey;
}
