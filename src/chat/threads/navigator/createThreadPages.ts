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

const pageSize = 40;
const typingPause = 180;
const nothing: ThreadPages = {
  threads: [],
  nextBefore: null,
  hasMore: false,
  isLoading: false,
  error: null,
};

/** The pages of a bot's open threads, from the engine. Only the newest question gets its answer. */
export function createThreadPages(client: RequestCore) {
  const store = createStore(nothing);
  let asked = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let question = { botId: '', query: '' };

  async function load(before: string | null): Promise<void> {
    const number = ++asked;
    const { botId, query } = question;
    const answer: Partial<ThreadPages> = await getThreadPage(
      client,
      botId,
      'open',
      before,
      query,
      pageSize,
    ).then(
      ({ threads, nextBefore, hasMore }) => ({
        threads: [...store.get().threads, ...threads],
        nextBefore,
        hasMore,
      }),
      (error: unknown) => ({ error: engineErrorText(error) }),
    );
    if (number === asked) store.set({ ...answer, isLoading: false });
  }

  return {
    get: store.get,
    subscribe: store.subscribe,

    /** Starts over with the threads of a bot that contain the text; while somebody types, it waits
     * for a pause. Gives the way to stop. */
    show(botId: string, query: string): () => void {
      asked += 1;
      question = { botId, query: query.trim() };
      store.set({ ...nothing, isLoading: true });
      timer = setTimeout(load, question.query ? typingPause : 0, null);
      return () => {
        asked += 1;
        clearTimeout(timer);
      };
    },

    loadMore(): void {
      const { isLoading, nextBefore } = store.get();
      if (isLoading || !nextBefore) return;
      store.set({ isLoading: true, error: null });
      void load(nextBefore);
    },

    /** How threads stand now. The bot's record may not list them any longer when it is read anew. */
    update(known: Thread[]): void {
      const byId = new Map(known.map((thread) => [thread.threadId, thread]));
      store.set(({ threads }) =>
        threads.some(({ threadId }) => byId.has(threadId))
          ? { threads: threads.map((thread) => byId.get(thread.threadId) ?? thread) }
          : {},
      );
    },
  };
}
