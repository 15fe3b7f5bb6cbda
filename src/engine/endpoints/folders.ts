/*
 * Creates and renames the folders of a bot, moves threads between them, and remembers on this
 * device which ones are collapsed. In the requests a folder is called a project and a thread a
 * task. Changes to folders go through `callFeatureApi` and resolve to an `ApiResult`; the
 * collapsed state goes to `deviceStorage` without a request.
 */
import { type ApiResult, jsonInit } from '../callApi';
import { deviceStorage, readJson } from '../deviceStorage';
import { asRecord, asSentText, collect, nonEmptyText, type RawRecord } from '../records/coerce';
import type { Bot } from '../records/types';
import { botPath } from './botPath';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export type BotFolder = NonNullable<Bot['projects']>[number];

export const FOLDERS_COLLAPSED_KEY = 'tolva-590-folders-collapsed';

/**
 * One shared array gives bots without folders the same reference on every call, so a comparison by
 * identity sees no change. Do not modify it.
 */
const noFolders: BotFolder[] = [];

export const botFolders = (bot: Pick<Bot, 'projects'>): BotFolder[] => bot.projects ?? noFolders;

/**
 * Measures the trimmed name, which is also what the requests below send. They do not check the
 * length themselves.
 */
export function isFolderName(name: string): boolean {
  const { length } = name.trim();
  return length >= 1 && length <= 80;
}

/**
 * A folder without an ID cannot be addressed later, so it becomes null; a missing name only
 * becomes a dash.
 */
function readFolder(value: unknown): BotFolder | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  if (id === null) return null;
  return { id, name: asSentText(entry.name, '—'), emoji: asSentText(entry.emoji) };
}

/**
 * An empty emoji turns into undefined, which JSON leaves out. `folder` can be null even after a
 * successful request, if the answer contains no folder ID.
 */
export const createBotFolder = (
  client: ApiClient,
  botId: string,
  name: string,
  emoji = '',
): Promise<ApiResult<{ folder: BotFolder | null; bot: RawRecord }>> =>
  callFeatureApi(
    client,
    `${botPath(botId)}/projects`,
    jsonInit('POST', { name: name.trim(), emoji: emoji || undefined }),
    (body) => ({ folder: readFolder(body.project), bot: asRecord(body.bot) }),
  );

export const renameBotFolder = (
  client: ApiClient,
  botId: string,
  folderId: string,
  name: string,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(
    client,
    `${botPath(botId)}/projects/${encodeURIComponent(folderId)}`,
    jsonInit('PATCH', { name: name.trim() }),
    asRecord,
  );

/** With null, the thread is removed from its folder. */
export const moveThreadToFolder = (
  client: ApiClient,
  botId: string,
  threadId: string,
  folderId: string | null,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(
    client,
    `${botPath(botId)}/tasks/${encodeURIComponent(threadId)}`,
    jsonInit('PATCH', { projectId: folderId }),
    asRecord,
  );

/**
 * Entries that are not usable text are dropped one by one, so a single bad entry does not lose the
 * rest.
 */
export const loadCollapsedFolders = (): Set<string> =>
  new Set(collect(readJson(deviceStorage, FOLDERS_COLLAPSED_KEY), nonEmptyText));

/**
 * Replaces the whole stored list. A Set iterates in insertion order, so of 250 IDs the last 50 are
 * dropped.
 */
export function saveCollapsedFolders(ids: Iterable<string>): void {
  deviceStorage.write(FOLDERS_COLLAPSED_KEY, JSON.stringify([...ids].slice(0, 200)));
}
