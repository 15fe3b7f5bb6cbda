import { describeError } from '../../../engine/describeError';
import { getBots } from '../../../engine/endpoints/conversation';
import type { Bot } from '../../../engine/records/types';
import type { BotListChanges, InnerContext } from '../context';
import { loadDeferredEngineState } from '../lazyEngineState';
import { filterKeys } from '../maps';
import { reuseUnchanged, sameJson } from '../sameJson';
import {
  type EngineQueues,
  keepQueuedAttachments,
  normalizeEngineQueues,
} from '../sending/engineQueues';
import { hasSessionHint } from '../session/sessionHint';
import type { EngineCore, QueuedFollowUp } from '../types';
import {
  chooseSelection,
  findBotByThread,
  findThread,
  getBusyThreads,
  hasThread,
  keepOpenedThreads,
} from './bots';
import { readOpenThread } from './openThreadStorage';
import { replaceBot } from './replaceBot';
import { cacheLatestPage } from './threadCache';

/** Adds opened threads to a newly loaded bot list, which contains only the recently used ones. */
async function addOpenedThreads(context: InnerContext, bots: Bot[]): Promise<Bot[]> {
  const { allBots } = context.core.get();
  const missing = [...context.recentThreads].filter(
    ([threadId, botId]) =>
      bots.some((bot) => bot.id === botId && !hasThread(bot, threadId)) &&
      !findThread(allBots, botId, threadId)?.archivedAt,
  );
  return missing[0]
    ? (await loadDeferredEngineState()).addMissingThreads(context, bots, missing)
    : bots;
}

/**
 * Adds and replaces the bots that have changed since the list was requested. Deleted bots are
 * reported as moved away, and are not added again.
 */
const applyBotChanges = (list: Bot[], changes: BotListChanges): Bot[] =>
  changes.bots.reduce((bots, { bot, tasksPartial }) => {
    const isGone = bot.movedAway && !bots.some(({ id }) => id === bot.id);
    return isGone ? bots : replaceBot(bots, bot, tasksPartial);
  }, list);

/** Parses the engine's follow-up queues. Returns the current queues if nothing has changed. */
export function mergeEngineQueues(
  state: EngineCore,
  allBots: Bot[],
  received: unknown,
): EngineQueues {
  const queues = keepQueuedAttachments(
    state.engineQueues,
    normalizeEngineQueues(received, (threadId) => findBotByThread(allBots, threadId)?.id),
  );
  return sameJson(queues, state.engineQueues) ? state.engineQueues : queues;
}

/** Removes follow-ups for the bots of another workspace, because they cannot be sent from here. */
function removeUnsendable(queue: QueuedFollowUp[], bots: Bot[]): QueuedFollowUp[] {
  const ids = new Set(bots.map((bot) => bot.id));
  return queue.every((item) => ids.has(item.botId))
    ? queue
    : queue.filter((item) => ids.has(item.botId));
}

/**
 * Requests the bots while the first session check is still running, if this device was signed in
 * last time. Without a session, the response is ignored.
 */
export async function requestBotsEarly(
  context: InnerContext,
  sessionCheck: Promise<boolean>,
): Promise<void> {
  if (!hasSessionHint(context.environment.device)) return;
  const bots = getBots(context.api);
  bots.catch(() => {});
  context.earlyBots = bots;
  await sessionCheck;
  context.earlyBots = null;
}

/** Returns the bots that were requested early, or requests them now. */
function takeBots(context: InnerContext): Promise<Bot[]> {
  const early = context.earlyBots;
  context.earlyBots = null;
  return early ? early.catch(() => getBots(context.api)) : getBots(context.api);
}

export function createBotListActions(context: InnerContext) {
  const { api, recentThreads, environment, changesDuringBotLoads, changesDuringPageLoads } =
    context;
  let lastRequest = 0;
  let lastApplied = 0;

  return {
    async refreshBots(): Promise<Bot[]> {
      const sessionCore = context.getSessionCore();
      const number = ++lastRequest;
      // What changes during the request is newer than the bot list. Without it, a turn that has
      // just started would lose its Stop button, and one that has just ended would keep it.
      const changes: BotListChanges = { turns: new Map(), bots: [], messages: new Map() };
      changesDuringBotLoads.add(changes);
      changesDuringPageLoads.add(changes.messages);
      const answer = await takeBots(context)
        .then((received) => addOpenedThreads(context, received))
        .finally(() => {
          changesDuringBotLoads.delete(changes);
          changesDuringPageLoads.delete(changes.messages);
        });
      // A newer response has already been applied.
      if (number < lastApplied) return answer;
      lastApplied = number;
      const receivedQueues = changes.queues ?? api.lastQueued579;
      context.deltaBuffer.flush();
      sessionCore.set((state) => {
        const allBots = reuseUnchanged(
          state.allBots,
          keepOpenedThreads(state.allBots, applyBotChanges(answer, changes), recentThreads),
        );
        const busy = { ...getBusyThreads(allBots), ...Object.fromEntries(changes.turns) };
        const liveBusySeq70 = sameJson(busy, state.liveBusySeq70) ? state.liveBusySeq70 : busy;
        const isBusy = (threadId: string) => liveBusySeq70[threadId] === true;
        let threads = {
          threadsSeq70: state.threadsSeq70,
          hasEarlierByThread: state.hasEarlierByThread,
        };
        for (const { threadId, hasMore, messages: received } of answer) {
          const messages = received.map((message) => changes.messages.get(message.id) ?? message);
          threads = cacheLatestPage(threads, threadId, { messages, hasMore });
        }
        return {
          ...threads,
          allBots,
          liveBusySeq70,
          liveActivityByThread: filterKeys(state.liveActivityByThread, isBusy),
          streamsSeq70: filterKeys(state.streamsSeq70, isBusy),
          engineQueues: mergeEngineQueues(state, allBots, receivedQueues),
          localQueue: removeUnsendable(state.localQueue, allBots),
          selection: chooseSelection(allBots, state.selection ?? readOpenThread(environment.tab)),
          coreError: null,
        };
      });
      return answer;
    },
  };
}

/** Resolves to false if the bots could not be loaded. */
export async function loadBotList(context: InnerContext): Promise<boolean> {
  const sessionCore = context.getSessionCore();
  try {
    await context.actions.refreshBots();
    return true;
  } catch (error) {
    sessionCore.set({ coreError: await describeError(error) });
    return false;
  }
}

/** Reloads the bots and the routines. */
export async function refreshCore(context: InnerContext): Promise<boolean> {
  const [isListLoaded] = await Promise.all([
    loadBotList(context),
    context.actions.loadSection('routines'),
  ]);
  return isListLoaded;
}
