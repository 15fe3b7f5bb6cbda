/*
 * Adds an app to the tool list of an account, or updates the active tool that has the same state
 * key. The list is read, changed in a new array and written back as a whole, and `created` tells
 * the caller which of the two happened. Null stands for a refusal, and the stored list is then not
 * replaced.
 */
import { byteLength } from '../../engine/byteLength';
import { artifactHash } from '../canvas/artifacts';
import { cleanToolTitle, guessToolCategory } from './toolRules';
import { readTools, writeTools } from './toolStore';
import type { CanvasTool, ToolDraft } from './types';

export { toolTitleFromHtml } from './toolRules';
export type { CanvasTool, ToolCategory, ToolDraft } from './types';

const MAX_TOOLS = 200;
const MAX_TOOL_BYTES = 1_000_000;

export interface SavedTool {
  tool: CanvasTool;
  created: boolean;
}

/**
 * Saves an app in the library and replaces its earlier version. Returns null if the app is too
 * large or the storage is full.
 */
export function saveToLibrary(draft: ToolDraft, accountId?: string | null): SavedTool | null {
  const { html, version, kind, stateKey, source, category } = draft;
  if (byteLength(html) > MAX_TOOL_BYTES) return null;
  const tools = readTools(accountId);
  const now = Date.now();

  // Archived tools do not match, so saving an app whose tool is archived creates a second tool
  // with the same state key.
  const existing = tools.find((tool) => !tool.archived && tool.stateKey === stateKey);
  if (existing) {
    // The id, title, category, source and creation time stay as they were; the draft's values for
    // them are not used.
    const tool = { ...existing, html, version, kind, updatedAt: now };
    const isSaved = writeTools(
      accountId,
      tools.map((one) => (one === existing ? tool : one)),
    );
    return isSaved ? { tool, created: false } : null;
  }

  // Updates have already returned, so a full library still accepts new versions of its active
  // tools.
  if (tools.filter((tool) => !tool.archived).length >= MAX_TOOLS) return null;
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
