import type { CanvasArtifact } from '../canvas/artifacts';
import { toolTitleFromHtml } from '../library/toolRules';

const titleOf = ({ kind, code, title }: CanvasArtifact): string =>
  kind === 'html' ? toolTitleFromHtml(code, title ?? '') : '';

const piecesOf = (code: string): string[] =>
  code
    .split(/\n|(?<=>)/)
    .map((piece) => piece.trim())
    .filter(Boolean);

const lengthOf = (pieces: string[]): number => pieces.reduce((sum, piece) => sum + piece.length, 0);

/** Whether at least half of the longer page stands in the other one too. */
function isAlike({ code }: CanvasArtifact, other: CanvasArtifact): boolean {
  const [pieces, others] = [piecesOf(code), piecesOf(other.code)];
  const known = new Set(others);
  const shared = lengthOf(pieces.filter((piece) => known.has(piece)));
  return shared * 2 >= Math.max(lengthOf(pieces), lengthOf(others));
}

/**
 * The versions of the app to which an artifact belongs, in their order. One thread may hold several apps,
 * which differ in their title; a page that is otherwise much the same has only got another name.
 */
export function versionsOf(
  artifact: CanvasArtifact,
  artifacts: readonly CanvasArtifact[],
): CanvasArtifact[] {
  const apps: CanvasArtifact[][] = [];
  for (const one of artifacts) {
    const title = titleOf(one);
    const app =
      apps.findLast((versions) => versions.some((version) => titleOf(version) === title)) ??
      apps.findLast((versions) => versions.some((version) => isAlike(one, version)));
    if (app) app.push(one);
    else apps.push([one]);
  }
  return apps.find((versions) => versions.some(({ id }) => id === artifact.id)) ?? [];
}
