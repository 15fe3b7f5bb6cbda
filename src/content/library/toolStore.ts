import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { isRecord } from '../../engine/records/coerce';
import { isStorageUsable } from '../sandbox/stateStore';
import { accountPart } from './accountPart';
import { cleanToolTitle } from './toolRules';
import type { CanvasTool } from './types';

type AccountId = string | null | undefined;

const storageKey = (accountId: AccountId) => `tolva.canvas.library.seq78.${accountPart(accountId)}`;

const inMemory = new Map<string, string>();
/** Takes the place of a device storage that is switched off. */
const memoryStorage: typeof deviceStorage = {
  read: (key) => inMemory.get(key) ?? null,
  write: (key, value) => Boolean(inMemory.set(key, value)),
  remove: (key) => inMemory.delete(key),
};
const storage = () => (isStorageUsable() ? deviceStorage : memoryStorage);

/** For entries that lost something: one of them must not take the others along. */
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

/** The tools in the order in which they were added. */
export function readTools(accountId?: AccountId): CanvasTool[] {
  const stored = readJson(storage(), storageKey(accountId));
  const entries: unknown[] = Array.isArray(stored) ? stored : [];
  return entries.filter(isTool).map((tool) => ({ ...defaults, ...tool }));
}

/** False when the device refuses; then everything stays as it was. */
export const writeTools = (accountId: AccountId, tools: CanvasTool[]): boolean =>
  storage().write(storageKey(accountId), JSON.stringify(tools));

export type ToolChanges = Partial<Pick<CanvasTool, 'title' | 'archived' | 'lastData'>>;

/** The library after the change; null when it could not be kept. */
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
