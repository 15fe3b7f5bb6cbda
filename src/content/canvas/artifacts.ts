import { hashText } from '../../engine/hashText';
import type { Message } from '../../engine/records/types';
import { type Language, translate } from '../../i18n/translate';
import { type ArtifactKind, fenceKind } from './fenceKind';
import { isBigTable, parseMarkdownTables, tableKey, tableToMarkdown } from './markdownTables';

export { type ArtifactKind, fenceKind } from './fenceKind';
export { hasLiveScript } from './hasLiveScript';
export {
  firstTableHtml,
  isBigTable,
  type MarkdownTable,
  parseMarkdownTables,
  tableKey,
  tableToHtml,
  tableToMarkdown,
} from './markdownTables';

/** A block of a bot's answer that the canvas can show: a page, drawing, diagram or large table. */
export interface CanvasArtifact {
  id: string;
  kind: ArtifactKind;
  code: string;
  messageId?: string;
  /** Set if the artifact belongs to another thread than the open one. */
  threadId?: string;
  title?: string;
  /** The version number among the artifacts of the same kind, starting at 1. */
  version: number;
  total: number;
  /**
   * The key of the app's stored state. Set if the canvas was opened with a valid key, as the
   * library does.
   */
  trustedStateKey78?: string;
}

export interface CanvasOpenRequest {
  kind: ArtifactKind;
  code: string;
  title?: string;
  messageId?: string;
  /** The thread that the artifact belongs to, if another thread may be open. */
  threadId?: string;
  tab?: 'preview' | 'code';
  stateKey78?: string;
}

export const artifactHash = (text: string): string => hashText(text).toString(36);

/** Equal code of the same kind has the same id. */
export const artifactId = (kind: ArtifactKind, code: string): string =>
  `${kind}-${artifactHash(code.trim())}`;

type FoundArtifact = Omit<CanvasArtifact, 'id' | 'version' | 'total'>;

const maxIndentLength = 80;
const listIndent = /(?<![^\n])[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)?$/;

/** Removes the list item's indentation from a code block, as the Markdown renderer does. */
function removeListIndent(code: string, before: string): string {
  const width = listIndent.exec(before)?.[0].length ?? 0;
  return width ? code.replace(new RegExp(`^[ \\t]{1,${width}}`, 'gm'), '') : code;
}

function findArtifactsInText(text: string): FoundArtifact[] {
  const found: FoundArtifact[] = [];
  for (const fence of text.matchAll(/```([^`\r\n]*)\r?\n([\s\S]*?)```/g)) {
    const [, info = '', content = ''] = fence;
    const kind = fenceKind(info.trim().split(/\s/, 1)[0] ?? '');
    if (!kind || !content.trim()) continue;
    const before = text.slice(Math.max(0, fence.index - maxIndentLength), fence.index);
    found.push({ kind, code: removeListIndent(content, before).replace(/\r?\n$/, '') });
  }
  for (const { table } of parseMarkdownTables(text)) {
    if (isBigTable(table)) found.push({ kind: 'table', code: tableToMarkdown(table) });
  }
  return found;
}

function findArtifactsInMessage({ html, text }: Message): FoundArtifact[] {
  const page: FoundArtifact[] = html?.html
    ? [{ kind: 'html', code: html.html, ...(html.title && { title: html.title }) }]
    : [];
  return [...page, ...findArtifactsInText(text)];
}

/**
 * Collects the distinct artifacts of a thread's answers and numbers them as versions of their
 * kind.
 */
export function extractArtifacts(messages: readonly Message[]): CanvasArtifact[] {
  const artifacts = new Map<string, CanvasArtifact>();
  const counts: Partial<Record<ArtifactKind, number>> = {};
  for (const message of messages) {
    if (message.role !== 'bot') continue;
    for (const found of findArtifactsInMessage(message)) {
      const id = artifactId(found.kind, found.code);
      if (artifacts.has(id)) continue;
      const version = (counts[found.kind] ?? 0) + 1;
      counts[found.kind] = version;
      artifacts.set(id, { ...found, id, messageId: message.id, version, total: 0 });
    }
  }
  return [...artifacts.values()].map((artifact) => ({
    ...artifact,
    total: counts[artifact.kind] ?? 1,
  }));
}

/**
 * Returns the list of versions in which the canvas shows a requested artifact, and the artifact's
 * index in it.
 */
export function resolveCanvasOpen(
  artifacts: readonly CanvasArtifact[],
  { kind, code, title, messageId, threadId }: CanvasOpenRequest,
): { list: CanvasArtifact[]; index: number } {
  const id = artifactId(kind, code);
  const list = artifacts.filter((artifact) => artifact.kind === kind);
  let index = list.findIndex((artifact) => artifact.id === id);
  if (index < 0 && kind === 'table') {
    const key = tableKey(code);
    index = key ? list.findIndex((artifact) => tableKey(artifact.code) === key) : -1;
  }
  if (index >= 0) return { list, index };
  const single: CanvasArtifact = { id, kind, code, version: 1, total: 1 };
  if (title) single.title = title;
  if (messageId) single.messageId = messageId;
  if (threadId) single.threadId = threadId;
  return { list: [single], index: 0 };
}

export const artifactFileName = ({ kind, version }: CanvasArtifact): string =>
  `tolva-canvas-${kind}-v${version}.${kind === 'svg' || kind === 'mermaid' ? 'svg' : 'html'}`;

const defaultTitles: Record<ArtifactKind, string> = {
  html: 'HTML-страница',
  svg: 'SVG-рисунок',
  mermaid: 'Диаграмма',
  table: 'Большая таблица',
};

export const defaultArtifactTitle = ({ kind }: Pick<CanvasArtifact, 'kind'>): string =>
  translate(defaultTitles[kind]);

const maxQuoteLength = 1200;

/** Creates the text that starts a message about a change of an artifact. */
export function canvasEditPrompt(
  { kind, code, version }: CanvasArtifact,
  language: Language,
): string {
  const table = language === 'ru' ? 'таблицу' : 'table';
  const label = kind === 'table' ? table : kind.toUpperCase();
  const intro = language === 'ru' ? 'Правка Canvas' : 'Edit Canvas';
  const quote = code.length > maxQuoteLength ? `${code.slice(0, maxQuoteLength)}\n…` : code;
  const block = kind === 'table' ? quote : `\`\`\`${kind}\n${quote}\n\`\`\``;
  return `${intro} v${version} (${label}):\n${block}\n\n`;
}
