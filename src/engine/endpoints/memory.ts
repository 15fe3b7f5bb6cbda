import { replaceAttachmentTags } from '../../i18n/botText';
import { type ApiResult, jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import {
  asLabel,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  nonEmptyText,
  type RawRecord,
} from '../records/coerce';
import { botPath } from './botPath';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export interface BotMemory {
  text: string;
  truncated: boolean;
  topics: { path: string; name: string; modifiedAt: number }[];
}

const memoryPath = (botId: string) => `${botPath(botId)}/memory`;

export function getMemory(client: RequestCore, botId: string): Promise<BotMemory> {
  return client.request(memoryPath(botId), {}, (value) => {
    const answer = asRecord(value);
    return {
      text: typeof answer.text === 'string' ? replaceAttachmentTags(answer.text) : '',
      truncated: answer.truncated === true || asRecord(answer.index).truncated === true,
      topics: collect(answer.topics, (entry) => {
        const topic = asRecord(entry);
        const path = nonEmptyText(topic.path);
        const name = asLabel(topic.name, 'Заметка');
        return path ? { path, name, modifiedAt: asNumber(topic.modifiedAt) } : null;
      }),
    };
  });
}

export interface MemoryFileInfo {
  path: string;
  name: string;
  bytes: number;
  modifiedAt: number;
}

export interface MemoryListing {
  index: {
    lines: number;
    bytes: number;
    maxLines: number;
    maxBytes: number;
    truncated: boolean;
  };
  topics: MemoryFileInfo[];
  logs: MemoryFileInfo[];
}

export interface MemoryFile {
  path: string;
  text: string;
  /** Names this state of the file; a write with it fails when the file has changed since. */
  hash: string;
  exists: boolean;
}

function readFileInfo(value: unknown): MemoryFileInfo | null {
  const entry = asRecord(value);
  const path = nonEmptyText(entry.path);
  if (path === null) return null;
  return {
    path,
    name: asSentText(entry.name, path.split('/').at(-1)),
    bytes: asNumber(entry.bytes),
    modifiedAt: asNumber(entry.modifiedAt),
  };
}

export const getMemoryListing = (
  client: ApiClient,
  botId: string,
): Promise<ApiResult<MemoryListing>> =>
  callFeatureApi(client, memoryPath(botId), {}, (body) => {
    const index = asRecord(body.index);
    return {
      index: {
        lines: asNumber(index.lines),
        bytes: asNumber(index.bytes),
        maxLines: asNumber(index.maxLines, 200),
        maxBytes: asNumber(index.maxBytes, 24_576),
        truncated: asTrue(index.truncated),
      },
      topics: collect(body.topics, readFileInfo),
      logs: collect(body.logs, readFileInfo),
    };
  });

/** Status 404: the file does not exist yet. */
export const readMemoryFile = (
  client: ApiClient,
  botId: string,
  path: string,
): Promise<ApiResult<MemoryFile>> =>
  callFeatureApi(
    client,
    `${memoryPath(botId)}/file?path=${encodeURIComponent(path)}`,
    {},
    (body) => ({
      path: asSentText(body.path, path),
      text: asSentText(body.text),
      hash: asSentText(body.hash),
      exists: body.exists !== false,
    }),
  );

/** Status 409: the file changed since `expectedHash`; the body holds `current`, `currentHash`. */
export const writeMemoryFile = (
  client: ApiClient,
  botId: string,
  path: string,
  text: string,
  expectedHash?: string,
): Promise<ApiResult<MemoryFile>> =>
  callFeatureApi(
    client,
    `${memoryPath(botId)}/file`,
    jsonInit('PUT', { path, text, expectedHash: expectedHash || undefined }),
    (body) => ({
      path: asSentText(body.path, path),
      text: asSentText(body.text, text),
      hash: asSentText(body.hash),
      exists: true,
    }),
  );

/** Status 409: the note has changed again since that entry. */
export const revertMemoryChange = (
  client: ApiClient,
  botId: string,
  entryId: string,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(
    client,
    `${memoryPath(botId)}/journal/${encodeURIComponent(entryId)}/revert`,
    jsonInit('POST', {}),
    asRecord,
  );

const dailyLog = /^memory\/log\/\d{4}-\d{2}-\d{2}\.md$/;

const topic = /^memory\/[a-z0-9][a-z0-9._ -]{0,80}\.md$/i;

export const isMemoryPath = (path: string): boolean =>
  path === 'MEMORY.md' || dailyLog.test(path) || (topic.test(path) && !path.includes('..'));

/** The file of a new topic, or null for a title that gives no plain file name. */
export function topicPathFromName(title: string): string | null {
  const slug = title
    .trim()
    .toLowerCase()
    .replace(/\.md$/, '')
    .replace(/[^a-z0-9а-яё_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60);
  const path = `memory/${slug}.md`;
  return /^[a-z0-9][a-z0-9_-]*$/.test(slug) && isMemoryPath(path) ? path : null;
}
