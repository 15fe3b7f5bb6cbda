import { jsonInit } from '../callApi';
import { type BlobDownload, newId, type RequestCore } from '../client/core';
import { asNumber, asRecord, collect, nonEmptyText } from '../records/coerce';
import { normalizeThread } from '../records/thread';
import type { Thread } from '../records/types';
import { botPath } from './botPath';

export interface ThreadPage {
  threads: Thread[];
  nextBefore: string | null;
  hasMore: boolean;
  total: number;
}

const segment = encodeURIComponent;

export function getThreadPage(
  client: RequestCore,
  botId: string,
  state: string,
  before?: string | null,
  search = '',
  limit = 40,
): Promise<ThreadPage> {
  const count = Math.min(100, Math.max(1, limit));
  const query = new URLSearchParams({ state, limit: String(count) });
  if (before) query.set('before', before);
  if (search.trim()) query.set('q', search.trim());
  return client.request(`${botPath(botId)}/threads?${query}`, {}, (value) => {
    const answer = asRecord(value);
    return {
      threads: collect(answer.threads, normalizeThread),
      nextBefore: nonEmptyText(answer.nextBefore),
      hasMore: answer.hasMore === true,
      total: asNumber(answer.total),
    };
  });
}

export function getThreadMetadata(
  client: RequestCore,
  botId: string,
  threadId: string,
): Promise<Thread | null> {
  const path = `${botPath(botId)}/threads/${segment(threadId)}`;
  return client.request(path, {}, (answer) => normalizeThread(asRecord(answer).thread));
}

const emptyPost = jsonInit('POST', {});

/** Brings a thread back into the bot's list. */
export function activateThread(
  client: RequestCore,
  botId: string,
  threadId: string,
): Promise<unknown> {
  const path = `${botPath(botId)}/tasks/${segment(threadId)}?messages=80`;
  return client.request(path, emptyPost);
}

/** Gives a thread another name, or puts it into the archive. */
export const tidyThread = (
  client: RequestCore,
  botId: string,
  threadId: string,
  change: { title: string } | { archived: true },
): Promise<unknown> =>
  client.request(`${botPath(botId)}/tasks/${segment(threadId)}`, jsonInit('PATCH', change));

export function createThread(
  client: RequestCore,
  botId: string,
  title: string,
): Promise<string | null> {
  const sendId = newId();
  const init: RequestInit = {
    ...jsonInit('POST', { title, select: true, sendId }),
    headers: { 'idempotency-key': sendId },
  };
  return client.request(`${botPath(botId)}/tasks`, init, (answer) =>
    newThreadIdOf(asRecord(answer)),
  );
}

/** The thread id in the answer of a call that made a thread. */
export function newThreadIdOf(answer: Record<string, unknown>): string | null {
  const task = asRecord(answer.task);
  return nonEmptyText(task.threadId) ?? nonEmptyText(task.id) ?? nonEmptyText(answer.threadId);
}

/** A model of one's own machine may need minutes to sum up a long thread. */
const COMPACT_TIMEOUT = 600_000;

export const compactContext = (client: RequestCore, threadId: string): Promise<unknown> =>
  client.request(
    `/api/threads/${segment(threadId)}/compact`,
    emptyPost,
    undefined,
    COMPACT_TIMEOUT,
  );

export function exportThreadMarkdown(
  client: RequestCore,
  threadId: string,
  days: number | 'all',
): Promise<BlobDownload> {
  const span = days === 'all' ? days : Math.min(365, Math.max(1, Math.floor(days)));
  return client.requestBlob(`/api/tolva-export/thread/${segment(threadId)}?days=${span}`);
}
