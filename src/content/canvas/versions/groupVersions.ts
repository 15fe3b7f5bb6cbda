import { toolTitleFromHtml } from '../../library/toolRules';
import { type CanvasArtifact, parseMarkdownTables } from '../artifacts';

/** Returns the page title of an artifact, or the column names of a table. */
export function getSubject({ kind, code, title = '' }: CanvasArtifact): string {
  if (kind === 'table') return parseMarkdownTables(code)[0]?.table.head.join(', ') ?? '';
  return kind === 'mermaid' ? title : toolTitleFromHtml(code, title);
}

interface VersionGroup {
  subject: string;
  /** `at` is the index in the complete list. */
  versions: { at: number; artifact: CanvasArtifact }[];
}

/**
 * Groups adjacent versions with the same subject. One chat may contain a budget and a shopping
 * list, and both count as versions of a table.
 */
export function groupVersions(artifacts: CanvasArtifact[]): VersionGroup[] {
  const groups: VersionGroup[] = [];
  for (const [at, artifact] of artifacts.entries()) {
    const subject = getSubject(artifact);
    const last = groups.at(-1);
    if (last?.subject === subject) last.versions.push({ at, artifact });
    else groups.push({ subject, versions: [{ at, artifact }] });
  }
  return groups;
}
