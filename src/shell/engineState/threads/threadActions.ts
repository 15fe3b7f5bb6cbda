/*
 * Loads the messages of threads into the shared cache, newest page first and earlier pages on
 * demand. Requests for one thread can overlap, so `loadThread` numbers its loads and applies only
 * the latest, while `loadEarlier` shares a running request. Changes that arrive during a request
 * are laid over its page. Opened threads are remembered in order of use, and the messages of those
 * that drop out are trimmed after a successful load.
 */
import { describeError } from '../../../engine/describeError';
import { getThread } from '../../../engine/endpoints/conversation';
import type { Message } from '../../../engine/records/types';
import type { Store } from '../../../engine/store';
import type { InnerContext } from '../context';
import { mergeStoppedAnswers } from '../live/stoppedAnswers';
import { put } from '../maps';
import { IDLE_THREADS, isLocalRow } from '../messages/messageCache';
import type { EngineCore } from '../types';
import { cacheLatestPage, mergeIntoThread, trimIdleThreads } from './threadCache';

export function createThreadActions(context: InnerContext) {
  const { api, core, recentThreads, switchingThreads, threadsWithGaps } = context;
  const loads = new Map<string, number>();
  const earlierLoads = new Map<string, Promise<boolean>>();
  // The thread whose error is shown or being described. A load clears the error only if it is for
  // this thread.
  let failedThread: string | null = null;

  const isDefaultBot = (botId: string) =>
    core.get().allBots.find((bot) => bot.id === botId)?.isDefault ?? false;

  async function setLoadError(
    sessionCore: Store<EngineCore>,
    threadId: string,
    error: unknown,
  ): Promise<void> {
    failedThread = threadId;
    // Describing the error takes time. If the thread loads meanwhile, `failedThread` is null
    // again, and if another one fails, it names that one. Either way this text is outdated and is
    // dropped.
    const coreError = await describeError(error);
    if (failedThread === threadId) sessionCore.set({ coreError });
  }

  function rememberOpened(botId: string, threadId: string): void {
    // A map keeps the order of insertion, and setting an existing key doesn't move it. Deleting it
    // first puts the thread at the end, so the first key is the one opened longest ago.
    recentThreads.delete(threadId);
    recentThreads.set(threadId, botId);
    const [oldest] = recentThreads.keys();
    // The limit is one higher here, because the map also contains the open thread.
    if (recentThreads.size > IDLE_THREADS + 1 && oldest !== undefined) recentThreads.delete(oldest);
  }

  const freeMemory = () =>
    core.set((state) => trimIdleThreads(state, (id) => recentThreads.has(id)));

  /**
   * Loads a page of messages and applies the changes that the event stream has reported during
   * the request.
   */
  async function loadPage(botId: string, threadId: string, before?: string, force?: boolean) {
    // Must be registered before the request starts, or a change in between would be lost.
    const changes = new Map<string, Message>();
    context.changesDuringPageLoads.add(changes);
    try {
      const page = await getThread(api, threadId, isDefaultBot(botId), before, force);
      // Replaces rows that changed during the request. Changes to messages outside this page are
      // not added.
      return { ...page, messages: page.messages.map((row) => changes.get(row.id) ?? row) };
    } finally {
      context.changesDuringPageLoads.delete(changes);
    }
  }

  async function loadEarlierPage(botId: string, threadId: string): Promise<boolean> {
    const sessionCore = context.getSessionCore();
    // Skips local rows, so that the page is requested before the first row that isn't one.
    const oldestId = () => core.get().threadsSeq70[threadId]?.find((row) => !isLocalRow(row))?.id;
    const before = oldestId();
    if (core.get().authPhase === 'offline' || !before) return false;
    try {
      const page = await loadPage(botId, threadId, before);
      // The cache may have been trimmed meanwhile. The page would then leave a gap.
      if (oldestId() !== before) return true;
      // An empty page ends the paging even if it claims more. The oldest message would stay the
      // same, and the same request would repeat.
      const hasMore = page.hasMore && page.messages.length > 0;
      sessionCore.set((state) => ({
        ...mergeIntoThread(state, threadId, page.messages),
        hasEarlierByThread: put(state.hasEarlierByThread, threadId, hasMore),
      }));
      return hasMore;
    } catch (error) {
      await setLoadError(sessionCore, threadId, error);
      // After a failure there may still be earlier messages, so the caller can try again.
      return true;
    }
  }

  const actions = {
    selectThread(botId: string, threadId: string): void {
      // Always sets a new object, even if the thread is already selected. The change brings its
      // chat back if another page covers it.
      core.set({ selection: { botId, threadId }, sendError: null, sendErrorRaw: null });
    },

    mergeThreadSeq70(threadId: string, messages: Message[]): void {
      core.set((state) => mergeIntoThread(state, threadId, messages));
    },

    async loadThread(botId: string, threadId: string, force = false): Promise<boolean> {
      const number = (loads.get(threadId) ?? 0) + 1;
      loads.set(threadId, number);
      // Comes before the offline check, so a thread opened offline also counts as recently used.
      rememberOpened(botId, threadId);
      if (core.get().authPhase === 'offline') return false;
      const isLatest = () => loads.get(threadId) === number;
      const sessionCore = context.getSessionCore();
      const getLeaf = () => core.get().activeLeafByThread[threadId];
      // Noted before the request, to tell afterwards whether the user chose another version while
      // it ran.
      const [isSwitching, leafBefore] = [switchingThreads.has(threadId), getLeaf()];
      try {
        const page = await loadPage(botId, threadId, undefined, force);
        // A newer load will store its own page. This one hasn't failed, so it returns true.
        if (!isLatest()) return true;
        // If the user has switched to another version of a message, the page may be older than that.
        const hasSwitched = isSwitching || getLeaf() !== leafBefore;
        // `delete` returns whether the thread was marked as having gaps, so the mark is passed on
        // and removed in one step. An overtaken load never gets here and leaves it in place.
        sessionCore.set((state) => ({
          ...cacheLatestPage(state, threadId, page, threadsWithGaps.delete(threadId)),
          ...(!hasSwitched && {
            activeLeafByThread: put(state.activeLeafByThread, threadId, page.activeLeafId),
          }),
          stoppedPartials: mergeStoppedAnswers(state.stoppedPartials, threadId, page),
          ...(failedThread === threadId && { coreError: null }),
        }));
        // Reset only after the update above, which still compares against it.
        if (failedThread === threadId) failedThread = null;
        freeMemory();
        return true;
      } catch (error) {
        // The failure of an overtaken load shows no error, since the newer load decides what is
        // shown.
        if (isLatest()) await setLoadError(sessionCore, threadId, error);
        return false;
      }
    },

    /** Loads the page before the oldest cached message. Resolves to whether there may be more. */
    loadEarlier(botId: string, threadId: string): Promise<boolean> {
      const running = earlierLoads.get(threadId);
      if (running) return running;
      // The entry is removed after success and failure alike, so the next call sends a new
      // request. This happens asynchronously, after the entry has been set below.
      const load = loadEarlierPage(botId, threadId).finally(() => earlierLoads.delete(threadId));
      earlierLoads.set(threadId, load);
      return load;
    },

    reloadThreadSeq81: (botId: string, threadId: string): Promise<boolean> =>
      actions.loadThread(botId, threadId, true),
  };

  return actions;
}
