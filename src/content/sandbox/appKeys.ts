import { deviceStorage, readJson } from '../../engine/deviceStorage';
import type { CanvasArtifact } from '../canvas/artifacts';
import { toolTitleFromHtml } from '../library/toolRules';
import { accountStateKey, canvasStateKey, copyStateIfEmpty, isTrustedStateKey } from './stateStore';

const getTitle = ({ kind, code, title }: CanvasArtifact): string =>
  kind === 'html' ? toolTitleFromHtml(code, title ?? '') : '';

const splitCode = (code: string): string[] =>
  code
    .split(/\n|(?<=>)/)
    .map((piece) => piece.trim())
    .filter(Boolean);

const getTotalLength = (pieces: string[]): number =>
  pieces.reduce((sum, piece) => sum + piece.length, 0);

/** Whether at least half of the longer page also occurs in the other one. */
function isSimilar({ code }: CanvasArtifact, other: CanvasArtifact): boolean {
  const [pieces, others] = [splitCode(code), splitCode(other.code)];
  const otherPieces = new Set(others);
  const shared = getTotalLength(pieces.filter((piece) => otherPieces.has(piece)));
  return shared * 2 >= Math.max(getTotalLength(pieces), getTotalLength(others));
}

/**
 * Returns all versions of the artifact's app, in order. A thread may contain several apps, which
 * are told apart by their titles. A page with a new title but similar code counts as a renamed
 * version.
 */
function findAppVersions(
  artifact: CanvasArtifact,
  artifacts: readonly CanvasArtifact[],
): CanvasArtifact[] {
  const apps: CanvasArtifact[][] = [];
  for (const one of artifacts) {
    const title = getTitle(one);
    const app =
      apps.findLast((versions) => versions.some((version) => getTitle(version) === title)) ??
      apps.findLast((versions) => versions.some((version) => isSimilar(one, version)));
    if (app) app.push(one);
    else apps.push([one]);
  }
  return apps.find((versions) => versions.some(({ id }) => id === artifact.id)) ?? [];
}

const KEY = 'tolva.canvas.apps';
/** The storage key of earlier versions, in which all pages of a thread shared one state. */
const SHARED_KEY = 'tolva.canvas.app-keys';
const MAX_KEYS = 500;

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

interface AppLookup {
  threadKey: string;
  accountId: string | null;
  artifact: CanvasArtifact;
  /** All artifacts of the same kind in the thread, oldest first. */
  artifacts: CanvasArtifact[];
}

/**
 * Returns the key under which an app's state is stored. The key cannot be derived from the first
 * version of the app, because the list of artifacts may lose old versions or gain even older
 * ones. So the key is saved for each version.
 */
export function findAppKey({ threadKey, accountId, artifact, artifacts }: AppLookup): string {
  const versions = findAppVersions(artifact, artifacts);
  for (const { trustedStateKey78: key } of [artifact, ...versions]) {
    if (isTrustedStateKey(key)) return key;
  }

  const versionKeys = versions.map(({ id }) => canvasStateKey(threadKey, artifact.kind, id));
  const savedKeys = readKeys(KEY);
  const at = versions.findIndex(({ id }) => id === artifact.id);
  // Prefers the key of this version, then those of the previous versions, then those of the later
  // ones.
  const candidates = [...versionKeys.slice(0, at + 1).reverse(), ...versionKeys.slice(at + 1)];
  const sharedKey = findKey(readKeys(SHARED_KEY), versionKeys);
  const isOnlyApp = versions.length === artifacts.length;
  const newKey = versionKeys[0] ?? canvasStateKey(threadKey, artifact.kind, '');
  const appKey = findKey(savedKeys, candidates) ?? (isOnlyApp ? sharedKey : undefined) ?? newKey;
  if (versionKeys.some((name) => !savedKeys.has(name))) {
    for (const name of versionKeys) if (!savedKeys.has(name)) savedKeys.set(name, appKey);
    deviceStorage.write(KEY, JSON.stringify([...savedKeys].slice(-MAX_KEYS)));
  }
  if (sharedKey && sharedKey !== appKey) {
    copyStateIfEmpty(accountStateKey(accountId, sharedKey), accountStateKey(accountId, appKey));
  }
  return appKey;
}
