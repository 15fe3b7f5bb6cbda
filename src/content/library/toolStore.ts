import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { isRecord } from '../../engine/records/coerce';
import { isStorageUsable } from '../sandbox/stateStore';
import { accountStorageKey } from './accountStorageKey';
import { cleanToolTitle } from './toolRules';
import type { CanvasTool } from './types';

type AccountId = string | null | undefined;

const storageKey = (accountId: AccountId) =>
  `tolva.canvas.library.seq78.${accountStorageKey(accountId)}`;

const memoryEntries = new Map<string, string>();
/** Replaces the device storage if that is unavailable. */
const memoryStorage: typeof deviceStorage = {
  read: (key) => memoryEntries.get(key) ?? null,
  write: (key, value) => Boolean(memoryEntries.set(key, value)),
  remove: (key) => memoryEntries.delete(key),
};
const storage = () => (isStorageUsable() ? deviceStorage : memoryStorage);

/** Fills in missing properties, so that one damaged entry does not break the whole library. */
const defaults = {
  title: 'Canvas',
  category: 'other',
  version: 1,
  kind: 'html',
  stateKey: '',
  createdAt: 0,
  updatedAt: 0,
  archived: false,
} as const;

const isTool = (value: unknown): value is Pick<CanvasTool, 'id' | 'html'> =>
  isRecord(value) && typeof value.id === 'string' && typeof value.html === 'string';

/** Returns the tools in the order in which they were added. */
export function readTools(accountId?: AccountId): CanvasTool[] {
  const stored = readJson(storage(), storageKey(accountId));
  const entries: unknown[] = Array.isArray(stored) ? stored : [];
  return entries.filter(isTool).map((tool) => ({ ...defaults, ...tool }));
}

/** Returns false if the device storage is full. The stored tools are unchanged then. */
export const writeTools = (accountId: AccountId, tools: CanvasTool[]): boolean =>
  storage().write(storageKey(accountId), JSON.stringify(tools));

export type ToolChanges = Partial<Pick<CanvasTool, 'title' | 'archived' | 'lastData'>>;

/** Returns the updated tools, or null if they could not be saved. */
export function updateTool(
  id: string,
  { title, ...changes }: ToolChanges,
  accountId?: AccountId,
): CanvasTool[] | null {
  const now = Date.now();
  const tools = readTools(accountId).map((tool) =>
    tool.id === id
      ? {
          ...tool,
          ...changes,
          title: cleanToolTitle(title ?? '') || tool.title,
          updatedAt: now,
          ...(changes.archived && { archivedAt: now }),
        }
      : tool,
  );
  return writeTools(accountId, tools) ? tools : null;
}

export const setToolArchived = (id: string, archived: boolean, accountId?: AccountId) =>
  updateTool(id, { archived }, accountId);
