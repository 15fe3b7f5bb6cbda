import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { canvasStateKey, isTrustedStateKey } from './stateStore';

const KEY = 'tolva.canvas.app-keys';
const MOST_KEPT = 500;

function readKnown(): Map<string, string> {
  const stored = readJson(deviceStorage, KEY);
  const pairs: unknown[] = Array.isArray(stored) ? stored : [];
  return new Map(
    pairs.filter(
      (pair): pair is [string, string] => Array.isArray(pair) && pair.every(isTrustedStateKey),
    ),
  );
}

/**
 * The app key of a list of versions. Newer versions push the first one out of the list and older
 * messages bring others in front of it, so every version remembers the key that it once had:
 * otherwise the app would seem to have lost what it kept.
 */
export function findAppKey(
  threadKey: string,
  kind: string,
  artifactIds: string[],
  trustedKey?: string | null,
): string {
  if (isTrustedStateKey(trustedKey)) return trustedKey;
  const known = readKnown();
  const names = artifactIds.map((id) => canvasStateKey(threadKey, kind, id));
  const firstKnown = names.find((name) => known.has(name));
  const appKey = known.get(firstKnown ?? '') ?? names[0] ?? canvasStateKey(threadKey, kind, '');
  const isNew = names.some((name) => !known.has(name));
  if (isNew) {
    for (const name of names) if (!known.has(name)) known.set(name, appKey);
    deviceStorage.write(KEY, JSON.stringify([...known].slice(-MOST_KEPT)));
  }
  return appKey;
}
