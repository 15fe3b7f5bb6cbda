import { artifactHash } from '../canvas/artifacts';
import { byteLength } from '../sandbox/measures';
import { cleanToolTitle, guessToolCategory } from './toolRules';
import { readTools, writeTools } from './toolStore';
import type { CanvasTool, ToolDraft } from './types';

export { toolTitleFromHtml } from './toolRules';
export type { CanvasTool, ToolCategory, ToolDraft } from './types';

const MOST_TOOLS = 200;
/** In bytes. */
const LARGEST_TOOL = 1_000_000;

export interface SavedTool {
  tool: CanvasTool;
  created: boolean;
}

/** Keeps an app, in place of its earlier version if there is one. Null when it was refused. */
export function saveToLibrary(draft: ToolDraft, accountId?: string | null): SavedTool | null {
  const { html, version, kind, stateKey, source, category } = draft;
  if (byteLength(html) > LARGEST_TOOL) return null;
  const tools = readTools(accountId);
  const now = Date.now();

  const known = tools.find((tool) => !tool.archived && tool.stateKey === stateKey);
  if (known) {
    const tool = { ...known, html, version, kind, updatedAt: now };
    const isKept = writeTools(
      accountId,
      tools.map((one) => (one === known ? tool : one)),
    );
    return isKept ? { tool, created: false } : null;
  }

  if (tools.filter((tool) => !tool.archived).length >= MOST_TOOLS) return null;
  const title = cleanToolTitle(draft.title) || 'Canvas';
  const tool: CanvasTool = {
    id: `tool-${artifactHash(`${stateKey}|${now}|${Math.random()}`)}`,
    title,
    category: category ?? guessToolCategory(title, html),
    html,
    version,
    kind,
    stateKey,
    createdAt: now,
    updatedAt: now,
    archived: false,
    ...(source && { source }),
  };
  return writeTools(accountId, [...tools, tool]) ? { tool, created: true } : null;
}
