/*
 * Reads and writes the memory of a bot: an overview of its notes, single files, and the journal of
 * changes. getMemory goes through client.request and resolves to plain data, while the other calls
 * go through callFeatureApi and resolve to an ApiResult that the caller has to check. The `hash`
 * from readMemoryFile is meant to be passed to writeMemoryFile, which lets the engine detect a
 * change made in between. In the same way, an entry id from getMemoryJournal is what
 * revertMemoryChange needs. Parsers replace missing fields with defaults and drop entries that
 * lack a path or an id.
 */
import { replaceAttachmentTags } from '../../i18n/botText';
import { type ApiResult, jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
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
import { cutText } from '../shortenText';
import { botPath } from './botPath';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export interface BotMemory {
  text: string;
  truncated: boolean;
  topics: { path: string; name: string; modifiedAt: number }[];
}

/**
 * Root of all addresses in this module, so a change here moves every call.
 */
const memoryPath = (botId: string) => `${botPath(botId)}/memory`;

/**
 * The text passes through replaceAttachmentTags and can therefore differ from the stored file. For
 * editing, use readMemoryFile, which returns the text as the engine sent it.
 */
export function getMemory(client: RequestCore, botId: string): Promise<BotMemory> {
  return client.request(memoryPath(botId), {}, (value) => {
    const response = asRecord(value);
    // The flag `truncated` is accepted at the top level or inside `index`, and only a real `true`
    // counts.
    return {
      text: typeof response.text === 'string' ? replaceAttachmentTags(response.text) : '',
      truncated: response.truncated === true || asRecord(response.index).truncated === true,
      topics: collect(response.topics, (entry) => {
        const topic = asRecord(entry);
        const path = nonEmptyText(topic.path);
        const name = asLabel(topic.name, 'Заметка');
        // A topic without a path cannot be opened, so null makes collect drop it. A missing name
        // does not matter, because it has a default.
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
  /**
   * Size of the index and the limits that apply to it. `truncated` is taken from the engine, not
   * calculated from these numbers.
   */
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
  /** Identifies this version of the file. A write with an outdated hash fails. */
  hash: string;
  /**
   * True unless the engine explicitly says false. After a successful write it is set to true
   * without looking at the response.
   */
  exists: boolean;
}

/**
 * Shared by topics and logs. A missing name is replaced by the last part of the path:
 * "memory/a.md" gives "a.md".
 */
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
    // If `index` is missing, this is an empty record: the counts become 0, and the limits become
    // 200 lines and 24,576 bytes.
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

/** Fails with status 404 if the file does not exist yet. */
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

/**
 * Fails with status 409 if the file has changed since `expectedHash`. The body then contains
 * `current` and `currentHash`.
 */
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

/** One change to a note in a bot's memory. */
export interface MemoryJournalEntry {
  id: string;
  /**
   * 0 if the engine sent no time.
   */
  at: number;
  path: string;
  /** "user" for the user; any other value means the bot. */
  actor: string;
  via: string;
  /**
   * Left undefined when the engine sends no thread or an empty id, so callers need to test only
   * for undefined.
   */
  threadId?: string;
  threadTitle?: string;
  kind: string;
  /**
   * Counted by the engine. The diff may be cut, so counting its lines can give a smaller number.
   */
  added: number;
  removed: number;
  /** The changed lines, each with its plus or minus sign. */
  diff: string;
  /**
   * False when the engine does not say, so that a revert is offered only when it is known to be
   * possible. `why` may then give the reason.
   */
  canRevert: boolean;
  /** The note is back to its text before this change. */
  isUndone?: true;
  /** Why the engine cannot revert the change. */
  why?: string;
}

/**
 * In characters. A cut diff can end in the middle of a line, so it is for display and cannot be
 * used to rebuild the note.
 */
const MAX_DIFF_LENGTH = 4000;

/**
 * Returns null without an id, because reverting addresses the entry by it. `isUndone` is spread in
 * only when true: its type has no false, so the field is otherwise absent.
 */
function readJournalEntry(value: unknown): MemoryJournalEntry | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  if (id === null) return null;
  return {
    id,
    at: asNumber(raw.at),
    path: asSentText(raw.path),
    actor: asSentText(raw.actor),
    via: asSentText(raw.via),
    threadId: nonEmptyText(raw.threadId) ?? undefined,
    threadTitle: nonEmptyText(raw.threadTitle) ?? undefined,
    kind: asSentText(raw.kind),
    added: asNumber(raw.added),
    removed: asNumber(raw.removed),
    diff: cutText(asSentText(raw.diff), MAX_DIFF_LENGTH),
    canRevert: asTrue(raw.canRevert),
    ...(asTrue(raw.isUndone) && { isUndone: true }),
    why: nonEmptyText(raw.revertUnavailableReason) ?? undefined,
  };
}

/** Returns the newest changes first. */
export const getMemoryJournal = (
  client: ApiClient,
  botId: string,
  limit = 50,
): Promise<ApiResult<MemoryJournalEntry[]>> => {
  // Keeps the limit between 1 and 200: 0 becomes 1 and 500 becomes 200.
  const count = Math.min(200, Math.max(1, limit));
  const path = `${memoryPath(botId)}/journal?limit=${count}`;
  // Nothing is sorted here, so the order is the one the engine sends.
  return callFeatureApi(client, path, {}, (body) => collect(body.entries, readJournalEntry));
};

/** Fails with status 409 if the note has changed again since that entry. */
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
