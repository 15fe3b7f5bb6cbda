import { replaceAttachmentTags } from '../../i18n/botText';
import { jsonInit } from '../callApi';
import { type BlobDownload, newId, type RequestCore } from '../client/core';
import { asLabel, asNumber, asRecord, collect, nonEmptyText } from '../records/coerce';
import { normalizeThread } from '../records/thread';
import type { Thread } from '../records/types';
import { attachmentEndpoints } from './attachments';
import { branchEndpoints, newThreadIdOf } from './branches';
import { cardEndpoints } from './cards';
import { routineEndpoints } from './routines';
import { sendingEndpoints } from './sending';
import { normalizeThreadJob, type ThreadJob } from './threadJob';

export interface ThreadPage {
  threads: Thread[];
  nextBefore: string | null;
  hasMore: boolean;
  total: number;
}

export interface BotMemory {
  text: string;
  truncated: boolean;
  topics: { path: string; name: string; modifiedAt: number }[];
}

const segment = encodeURIComponent;
const emptyPost = jsonInit('POST', {});

const threadEndpoints = {
  getThreadPage(
    core: RequestCore,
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
    return core.request(`/api/bots/${segment(botId)}/threads?${query}`, {}, (value) => {
      const answer = asRecord(value);
      return {
        threads: collect(answer.threads, normalizeThread),
        nextBefore: nonEmptyText(answer.nextBefore),
        hasMore: answer.hasMore === true,
        total: asNumber(answer.total),
      };
    });
  },

  getThreadMetadata(core: RequestCore, botId: string, threadId: string): Promise<Thread | null> {
    const path = `/api/bots/${segment(botId)}/threads/${segment(threadId)}`;
    return core.request(path, {}, (answer) => normalizeThread(asRecord(answer).thread));
  },

  /** Waits up to `wait` ms for a change when it is given. */
  readThreadJob(
    core: RequestCore,
    threadId: string,
    since?: number,
    { wait, version }: { wait?: number; version?: string } = {},
    signal?: AbortSignal,
  ): Promise<ThreadJob> {
    const query = new URLSearchParams();
    for (const [name, value] of Object.entries({ since, wait, version })) {
      if (value !== undefined) query.set(name, String(value));
    }
    const path = `/api/threads/${segment(threadId)}/job`;
    return core.request(
      query.size > 0 ? `${path}?${query}` : path,
      { signal },
      normalizeThreadJob,
      (wait ?? 0) + 30_000,
    );
  },

  /** Brings a thread back into the bot's list. */
  activateThread(core: RequestCore, botId: string, threadId: string): Promise<unknown> {
    const path = `/api/bots/${segment(botId)}/tasks/${segment(threadId)}?messages=80`;
    return core.request(path, emptyPost);
  },

  createThread(core: RequestCore, botId: string, title: string): Promise<string | null> {
    const sendId = newId();
    const init: RequestInit = {
      ...jsonInit('POST', { title, select: true, sendId }),
      headers: { 'idempotency-key': sendId },
    };
    return core.request(`/api/bots/${segment(botId)}/tasks`, init, (answer) =>
      newThreadIdOf(asRecord(answer)),
    );
  },

  compactContext(core: RequestCore, threadId: string): Promise<unknown> {
    return core.request(`/api/threads/${segment(threadId)}/compact`, emptyPost);
  },

  exportThreadMarkdown(
    core: RequestCore,
    threadId: string,
    days: number | 'all',
  ): Promise<BlobDownload> {
    const span = days === 'all' ? days : Math.min(365, Math.max(1, Math.floor(days)));
    return core.requestBlob(`/api/tolva-export/thread/${segment(threadId)}?days=${span}`);
  },

  duplicateBot(core: RequestCore, botId: string): Promise<{ id: string | null; paused: boolean }> {
    return core.request(`/api/bots/${segment(botId)}/duplicate`, emptyPost, (value) => {
      const answer = asRecord(value);
      return { id: nonEmptyText(asRecord(answer.bot).id), paused: answer.paused === true };
    });
  },

  getMemory(core: RequestCore, botId: string): Promise<BotMemory> {
    return core.request(`/api/bots/${segment(botId)}/memory`, {}, (value) => {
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
  },
};

export const conversationEndpoints = {
  ...threadEndpoints,
  ...sendingEndpoints,
  ...branchEndpoints,
  ...cardEndpoints,
  ...routineEndpoints,
  ...attachmentEndpoints,
};
