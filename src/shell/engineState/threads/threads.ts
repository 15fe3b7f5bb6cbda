/*
 * Builds the actions that select a thread and load, extend or reload its cached messages. Both
 * kinds of load read through `readPage`, which lays changes noted during the request over the
 * page, and then merge the result into the core in a single `set`. `loads` numbers the full loads
 * so that a late result can be dropped, while `earlierLoads` lets callers share one running
 * request. Failures end up in `coreError`, and `failedThread` remembers which thread the error
 * belongs to.
 */
import { describeError } from '../../../engine/describeError';
import { getThread } from '../../../engine/endpoints/conversation';
import type { Message } from '../../../engine/records/types';
import type { Store } from '../../../engine/store';
import type { InnerContext } from '../context';
import { takeStopped } from '../live/stopped';
import { put } from '../maps';
import { IDLE_THREADS, isLocalRow } from '../messages/messageCache';
import type { EngineActions, EngineCore } from '../types';
import { freeIdleThreads, mergeIntoThread, takeLatestPage } from './threadCache';

type ThreadActions = Pick<
  EngineActions,
  'selectThread' | 'mergeThreadSeq70' | 'loadThread' | 'loadEarlier' | 'reloadThreadSeq81'
>;

export function createThreadActions(context: InnerContext): ThreadActions {
  const { api, core, opened, torn } = context;
  const loads = new Map<string, number>();
  const earlierLoads = new Map<string, Promise<boolean>>();
  // Lets a successful load clear `coreError` only if the error came from the same thread.
  let failedThread: string | null = null;

  const isDefaultBot = (botId: string) =>
    core.get().allBots.find((bot) => bot.id === botId)?.isDefault ?? false;

  async function fail(own: Store<EngineCore>, threadId: string, error: unknown): Promise<void> {
    failedThread = threadId;
    const coreError = await describeError(error);
    // Describing the error takes time. If another thread has failed or this one has loaded
    // meanwhile, the text is outdated and is dropped.
    if (failedThread === threadId) own.set({ coreError });
  }

  function noteOpened(botId: string, threadId: string): void {
    // A `Map` keeps the order of insertion, and setting an existing key does not move it. Deleting
    // first puts the thread at the end, so the first key is the one opened longest ago.
    opened.delete(threadId);
    opened.set(threadId, botId);
    const [oldest] = opened.keys();
    // The open one counts as well.
    if (opened.size > IDLE_THREADS + 1 && oldest !== undefined) opened.delete(oldest);
  }

  const freeMemory = () => core.set((state) => freeIdleThreads(state, (id) => opened.has(id)));

  /** A page as it stands once it is here: the stream may have told of a change before. */
  async function readPage(botId: string, threadId: string, before?: string, force?: boolean) {
    // Registered before the request starts, so that no change during it is missed. A changed row
    // replaces the row with the same id, but rows outside the page are not added.
    const changes = new Map<string, Message>();
    context.changesDuringPages.add(changes);
    try {
      const page = await getThread(api, threadId, isDefaultBot(botId), before, force);
      return { ...page, messages: page.messages.map((row) => changes.get(row.id) ?? row) };
    } finally {
      context.changesDuringPages.delete(changes);
    }
  }

  async function loadEarlierPage(botId: string, threadId: string): Promise<boolean> {
    const own = context.ownCore();
    // Looked up again after the request: a different id means that the page no longer joins the
    // cached messages.
    const oldestId = () => core.get().threadsSeq70[threadId]?.find((row) => !isLocalRow(row))?.id;
    const before = oldestId();
    if (core.get().authPhase === 'offline' || !before) return false;
    try {
      const page = await readPage(botId, threadId, before);
      // The cache may have been cut meanwhile; the page would then stand before a hole.
      if (oldestId() !== before) return true;
      // An empty page ends the paging even if `hasMore` is true, because the oldest id would stay
      // the same and the next call would repeat the request.
      const hasMore = page.hasMore && page.messages.length > 0;
      own.set((state) => ({
        ...mergeIntoThread(state, threadId, page.messages),
        hasEarlierByThread: put(state.hasEarlierByThread, threadId, hasMore),
      }));
      return hasMore;
    } catch (error) {
      await fail(own, threadId, error);
      // After a failure older messages may still exist, so the caller can try again.
      return true;
    }
  }

  const actions: ThreadActions = {
    selectThread(botId, threadId) {
      // A new object also for the open thread: another page may stand before it.
      core.set({ selection: { botId, threadId }, sendError: null, sendErrorRaw: null });
    },

    mergeThreadSeq70(threadId, messages) {
      core.set((state) => mergeIntoThread(state, threadId, messages));
    },

    async loadThread(botId, threadId, force = false) {
      // If loads 1 and 2 of a thread overlap, `isLatest` is false for load 1, and neither its page
      // nor its error is stored.
      const number = (loads.get(threadId) ?? 0) + 1;
      loads.set(threadId, number);
      noteOpened(botId, threadId);
      if (core.get().authPhase === 'offline') return false;
      const isLatest = () => loads.get(threadId) === number;
      const own = context.ownCore();
      try {
        const page = await readPage(botId, threadId, undefined, force);
        if (!isLatest()) return true;
        // `torn.delete` returns whether the thread was marked and clears the mark, so one stored
        // page uses it up.
        own.set((state) => ({
          ...takeLatestPage(state, threadId, page, torn.delete(threadId)),
          activeLeafByThread: put(state.activeLeafByThread, threadId, page.activeLeafId),
          stoppedPartials: takeStopped(state.stoppedPartials, threadId, page),
          ...(failedThread === threadId && { coreError: null }),
        }));
        if (failedThread === threadId) failedThread = null;
        freeMemory();
        return true;
      } catch (error) {
        if (isLatest()) await fail(own, threadId, error);
        return false;
      }
    },

    loadEarlier(botId, threadId) {
      const running = earlierLoads.get(threadId);
      if (running) return running;
      // The entry goes away on success and failure alike, so the next call starts a new request.
      const load = loadEarlierPage(botId, threadId).finally(() => earlierLoads.delete(threadId));
      earlierLoads.set(threadId, load);
      return load;
    },

    reloadThreadSeq81: (botId, threadId) => actions.loadThread(botId, threadId, true),
  };

  return actions;
}
