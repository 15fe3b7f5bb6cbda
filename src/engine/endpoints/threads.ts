/*
 * Lists, opens, creates, changes, compacts and exports the threads of a bot. Lists are read page
 * by page: the `nextBefore` of one `ThreadPage` is passed as `before` to get the next. Reading
 * uses the `threads` paths, while creating, activating and updating use the `tasks` paths with the
 * same thread ids.
 */
import { jsonInit } from '../callApi';
import type { BlobDownload, RequestCore } from '../client/requestCore';
import { newUuid } from '../newUuid';
import { asNumber, asRecord, collect, nonEmptyText } from '../records/coerce';
import { normalizeThread } from '../records/thread';
import type { Thread } from '../records/types';
import { botPath } from './botPath';

/**
 * `nextBefore` is null when the engine sent no usable cursor.
 */
export interface ThreadPage {
  threads: Thread[];
  nextBefore: string | null;
  hasMore: boolean;
  total: number;
}

const encode = encodeURIComponent;

/**
 * An empty `before` starts at the first page, and a search of only spaces counts as no search.
 */
export function getThreadPage(
  client: RequestCore,
  botId: string,
  state: string,
  before?: string | null,
  search = '',
  limit = 40,
): Promise<ThreadPage> {
  // Keeps the page size between 1 and 100, so 0 becomes 1 and 500 becomes 100.
  const count = Math.min(100, Math.max(1, limit));
  const query = new URLSearchParams({ state, limit: String(count) });
  if (before) query.set('before', before);
  if (search.trim()) query.set('q', search.trim());
  return client.request(`${botPath(botId)}/threads?${query}`, {}, (value) => {
    // Threads that `normalizeThread` rejects are left out, so a page can hold fewer than `limit`
    // threads while `hasMore` is true. Use `hasMore`, not the length, to detect the end.
    const response = asRecord(value);
    return {
      threads: collect(response.threads, normalizeThread),
      nextBefore: nonEmptyText(response.nextBefore),
      hasMore: response.hasMore === true,
      total: asNumber(response.total),
    };
  });
}

/**
 * The thread is nested under `thread` in the response. The result is null if `normalizeThread`
 * cannot use it.
 */
export function getThreadMetadata(
  client: RequestCore,
  botId: string,
  threadId: string,
): Promise<Thread | null> {
  const path = `${botPath(botId)}/threads/${encode(threadId)}`;
  return client.request(path, {}, (response) => normalizeThread(asRecord(response).thread));
}

/**
 * Shared by the requests that need no fields but still have to be a POST.
 */
const emptyPost = jsonInit('POST', {});

/**
 * Moves a thread to the start of the bot's list. Older threads may be missing in that list, and
 * this adds them again.
 */
export function activateThread(
  client: RequestCore,
  botId: string,
  threadId: string,
): Promise<unknown> {
  const path = `${botPath(botId)}/tasks/${encode(threadId)}?messages=80`;
  return client.request(path, emptyPost);
}

/** Renames or archives a thread. */
export const updateThread = (
  client: RequestCore,
  botId: string,
  threadId: string,
  change: { title: string } | { archived: true },
): Promise<unknown> =>
  client.request(`${botPath(botId)}/tasks/${encode(threadId)}`, jsonInit('PATCH', change));

export function createThread(
  client: RequestCore,
  botId: string,
  title: string,
): Promise<string | null> {
  // The same id goes into the body and the header, so that the engine can recognise a repeated
  // delivery of this request. Each call makes a new id, so calling `createThread` twice asks for
  // two threads.
  const sendId = newUuid();
  const init: RequestInit = {
    ...jsonInit('POST', { title, select: true, sendId }),
    headers: { 'idempotency-key': sendId },
  };
  return client.request(`${botPath(botId)}/tasks`, init, (response) =>
    readNewThreadId(asRecord(response)),
  );
}

/** Returns the thread id from the response of a request that created a thread. */
export function readNewThreadId(response: Record<string, unknown>): string | null {
  // The id can be in three places. The thread id of the task comes first, then the task's own id,
  // then the top level of the response. Null means that none of them held any text.
  const task = asRecord(response.task);
  return nonEmptyText(task.threadId) ?? nonEmptyText(task.id) ?? nonEmptyText(response.threadId);
}

/** In ms. A local model may need minutes to summarise a long thread. */
const COMPACT_TIMEOUT = 600_000;

export const compactContext = (client: RequestCore, threadId: string): Promise<unknown> =>
  client.request(`/api/threads/${encode(threadId)}/compact`, emptyPost, undefined, COMPACT_TIMEOUT);

export function exportThreadMarkdown(
  client: RequestCore,
  threadId: string,
  days: number | 'all',
): Promise<BlobDownload> {
  // Fractions are rounded down before the range is applied, so 0.5 becomes 1 and 400 becomes 365.
  // 'all' is passed through unchanged.
  const span = days === 'all' ? days : Math.min(365, Math.max(1, Math.floor(days)));
  return client.requestBlob(`/api/tolva-export/thread/${encode(threadId)}?days=${span}`);
}
