import type { RequestCore } from '../../../engine/client/requestCore';
import { getThreadPage } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Thread } from '../../../engine/records/types';
import { createStore } from '../../../engine/store';

interface ThreadPages {
  threads: Thread[];
  nextBefore: string | null;
  hasMore: boolean;
  isLoading: boolean;
  error: string | null;
}

const PAGE_SIZE = 40;
const SEARCH_DELAY_MS = 180;
const emptyPages: ThreadPages = {
  threads: [],
  nextBefore: null,
  hasMore: false,
  isLoading: false,
  error: null,
};

/**
 * Appends loaded threads to those of the bot's record. If both contain a thread, the record
 * counts, because events keep it up to date.
 */
export function mergeThreads(tasks: Thread[], loaded: Thread[]): Thread[] {
  const known = new Set(tasks.map(({ threadId }) => threadId));
  return [...tasks, ...loaded.filter(({ threadId }) => !known.has(threadId))];
}

/**
 * Whether a thread is in the lists of its bot. A search also finds imported threads, which are
 * always archived.
 */
export const isThreadListed = ({ archivedAt, importedFrom }: Thread, isSearching: boolean) =>
  !archivedAt || (isSearching && importedFrom !== undefined);

/**
 * Loads the threads of a bot that are not archived, page by page. Responses to outdated requests
 * are ignored.
 */
export function createThreadPages(client: RequestCore) {
  const store = createStore(emptyPages);
  let requestNumber = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let request = { botId: '', query: '' };

  async function load(before: string | null): Promise<void> {
    const ownNumber = ++requestNumber;
    const { botId, query } = request;
    const result: Partial<ThreadPages> = await getThreadPage(
      client,
      botId,
      'open',
      before,
      query,
      PAGE_SIZE,
    ).then(
      ({ threads, nextBefore, hasMore }) => ({
        threads: [...store.get().threads, ...threads],
        nextBefore,
        hasMore,
      }),
      (error: unknown) => ({ error: engineErrorText(error) }),
    );
    if (ownNumber === requestNumber) store.set({ ...result, isLoading: false });
  }

  return {
    get: store.get,
    subscribe: store.subscribe,

    /**
     * Loads the first page of a bot's threads that match the query. Waits until the user stops
     * typing. Returns a function that cancels the request.
     */
    show(botId: string, query: string): () => void {
      requestNumber += 1;
      request = { botId, query: query.trim() };
      store.set({ ...emptyPages, isLoading: true });
      timer = setTimeout(load, request.query ? SEARCH_DELAY_MS : 0, null);
      return () => {
        requestNumber += 1;
        clearTimeout(timer);
      };
    },

    loadMore(): void {
      const { isLoading, nextBefore } = store.get();
      if (isLoading || !nextBefore) return;
      store.set({ isLoading: true, error: null });
      void load(nextBefore);
    },

    /** Replaces loaded threads with newer data. Threads in later pages get no other updates. */
    update(current: Thread[]): void {
      const byId = new Map(current.map((thread) => [thread.threadId, thread]));
      store.set(({ threads }) =>
        threads.some(({ threadId }) => byId.has(threadId))
          ? { threads: threads.map((thread) => byId.get(thread.threadId) ?? thread) }
          : {},
      );
    },
  };
}
