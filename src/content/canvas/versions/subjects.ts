import { toolTitleFromHtml } from '../../library/toolRules';
import { type CanvasArtifact, parseMarkdownTables } from '../artifacts';

/** What a person would call it: a page by its own title, a table by its columns. */
export function subjectOf({ kind, code, title = '' }: CanvasArtifact): string {
  if (kind === 'table') return parseMarkdownTables(code)[0]?.table.head.join(', ') ?? '';
  return kind === 'mermaid' ? title : toolTitleFromHtml(code, title);
}

interface Run {
  subject: string;
  /** With their places in the whole list. */
  versions: { at: number; artifact: CanvasArtifact }[];
}

/** The versions in their order, those next to each other together that are about the same. One chat may
 * hold a budget and a shopping list, and both are counted as tables. */
export function groupVersions(artifacts: CanvasArtifact[]): Run[] {
  const runs: Run[] = [];
  for (const [at, artifact] of artifacts.entries()) {
    const subject = subjectOf(artifact);
    const last = runs.at(-1);
    if (last?.subject === subject) last.versions.push({ at, artifact });
    else runs.push({ subject, versions: [{ at, artifact }] });
  }
  return runs;
}
