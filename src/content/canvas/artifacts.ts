import { hashText } from '../../engine/hashText';
import type { Message } from '../../engine/records/types';
import { type Language, translate } from '../../i18n/translate';
import { isBigTable, parseMarkdownTables, tableKey, tableToMarkdown } from './artifactTables';
import { type ArtifactKind, fenceKind } from './fenceKind';

export {
  firstTableHtml,
  isBigTable,
  type MarkdownTable,
  parseMarkdownTables,
  tableKey,
  tableToHtml,
  tableToMarkdown,
} from './artifactTables';
export { type ArtifactKind, fenceKind } from './fenceKind';
export { hasLiveScript } from './hasLiveScript';

/** One displayable block of a bot's answer. */
export interface CanvasArtifact {
  id: string;
  kind: ArtifactKind;
  code: string;
  messageId?: string;
  /** Of a chat beside the open one, to which it belongs. */
  threadId?: string;
  title?: string;
  /** Its place among the artifacts of its kind, from 1 on. */
  version: number;
  total: number;
  /** Names the stored state of the artifact when whoever opened it vouched for that name. */
  trustedStateKey78?: string;
}

export interface CanvasOpenRequest {
  kind: ArtifactKind;
  code: string;
  title?: string;
  messageId?: string;
  /** Of the page that is opened, where another chat may be open. */
  threadId?: string;
  tab?: 'preview' | 'code';
  stateKey78?: string;
}

export const artifactHash = (text: string): string => hashText(text).toString(36);

/** Equal for equal code of the same kind. */
export const artifactId = (kind: ArtifactKind, code: string): string =>
  `${kind}-${artifactHash(code.trim())}`;

type FoundArtifact = Omit<CanvasArtifact, 'id' | 'version' | 'total'>;

const deepestFence = 80;
const listIndent = /(?<![^\n])[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)?$/;

/** Code inside a list item without the indentation of the item, as it is drawn. */
function withoutIndent(code: string, before: string): string {
  const width = listIndent.exec(before)?.[0].length ?? 0;
  return width ? code.replace(new RegExp(`^[ \\t]{1,${width}}`, 'gm'), '') : code;
}

function findInText(text: string): FoundArtifact[] {
  const found: FoundArtifact[] = [];
  for (const fence of text.matchAll(/```([^`\r\n]*)\r?\n([\s\S]*?)```/g)) {
    const [, info = '', content = ''] = fence;
    const kind = fenceKind(info.trim().split(/\s/, 1)[0] ?? '');
    if (!kind || !content.trim()) continue;
    const before = text.slice(Math.max(0, fence.index - deepestFence), fence.index);
    found.push({ kind, code: withoutIndent(content, before).replace(/\r?\n$/, '') });
  }
  for (const { table } of parseMarkdownTables(text)) {
    if (isBigTable(table)) found.push({ kind: 'table', code: tableToMarkdown(table) });
  }
  return found;
}

function findInMessage({ html, text }: Message): FoundArtifact[] {
  const page: FoundArtifact[] = html?.html
    ? [{ kind: 'html', code: html.html, ...(html.title && { title: html.title }) }]
    : [];
  return [...page, ...findInText(text)];
}

/** Everything that a thread's answers show, each once, numbered as versions of its kind. */
export function extractArtifacts(messages: readonly Message[]): CanvasArtifact[] {
  const artifacts = new Map<string, CanvasArtifact>();
  const counts: Partial<Record<ArtifactKind, number>> = {};
  for (const message of messages) {
    if (message.role !== 'bot') continue;
    for (const found of findInMessage(message)) {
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

/** The versions among which a requested artifact stands, and its place there. */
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

const longestQuote = 1200;

/** The beginning of a message that asks the bot to change an artifact. */
export function canvasEditPrompt(
  { kind, code, version }: CanvasArtifact,
  language: Language,
): string {
  const table = language === 'ru' ? 'таблицу' : 'table';
  const label = kind === 'table' ? table : kind.toUpperCase();
  const intro = language === 'ru' ? 'Правка Canvas' : 'Edit Canvas';
  const quote = code.length > longestQuote ? `${code.slice(0, longestQuote)}\n…` : code;
  const block = kind === 'table' ? quote : `\`\`\`${kind}\n${quote}\n\`\`\``;
  return `${intro} v${version} (${label}):\n${block}\n\n`;
}
