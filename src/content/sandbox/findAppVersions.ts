import type { CanvasArtifact } from '../canvas/artifacts';
import { toolTitleFromHtml } from '../library/toolRules';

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
export function findAppVersions(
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
