import { describeError } from '../../../engine/describeError';
import { getBots } from '../../../engine/endpoints/conversation';
import type { Bot } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import { keepKeys } from '../maps';
import { keepSame, sameJson } from '../sameJson';
import {
  type EngineQueues,
  keepQueuedAttachments,
  normalizeEngineQueues,
} from '../sending/engineQueues';
import type { EngineActions, EngineCore, QueuedFollowUp } from '../types';
import { botOfThread, busyThreadsOf, chooseSelection, keepOpened } from './bots';
import { nameOpened } from './nameOpened';
import { readOpenThread } from './openThread';
import { takeLatestPage } from './threadCache';

/** The engine's queues as it tells them now; the map that is there when they say the same. */
export function takeEngineQueues(state: EngineCore, allBots: Bot[], told: unknown): EngineQueues {
  const queues = keepQueuedAttachments(
    state.engineQueues,
    normalizeEngineQueues(told, (threadId) => botOfThread(allBots, threadId)?.id),
  );
  return sameJson(queues, state.engineQueues) ? state.engineQueues : queues;
}

/** What was written for bots of another workspace can be sent to nobody here. */
function keepSendable(queue: QueuedFollowUp[], bots: Bot[]): QueuedFollowUp[] {
  const ids = new Set(bots.map((bot) => bot.id));
  return queue.every((item) => ids.has(item.botId))
    ? queue
    : queue.filter((item) => ids.has(item.botId));
}

export function createBotListActions(context: InnerContext): Pick<EngineActions, 'refreshBots'> {
  const { api, opened, outside, turnsDuringLists } = context;
  let asked = 0;
  let applied = 0;

  return {
    async refreshBots() {
      const own = context.ownCore();
      const number = ++asked;
      // Newer than the list, which would else take Stop away from a turn that has just begun.
      const turns = new Map<string, boolean>();
      turnsDuringLists.add(turns);
      const answer = await getBots(api)
        .then((told) => nameOpened(context, told))
        .finally(() => turnsDuringLists.delete(turns));
      // An answer that was overtaken by a newer one tells nothing new.
      if (number < applied) return answer;
      applied = number;
      const told = api.lastQueued579;
      context.pieces.flush();
      own.set((state) => {
        const allBots = keepSame(state.allBots, keepOpened(state.allBots, answer, opened));
        const busy = { ...busyThreadsOf(allBots), ...Object.fromEntries(turns) };
        const liveBusySeq70 = sameJson(busy, state.liveBusySeq70) ? state.liveBusySeq70 : busy;
        const isBusy = (threadId: string) => liveBusySeq70[threadId] === true;
        let threads = {
          threadsSeq70: state.threadsSeq70,
          hasEarlierByThread: state.hasEarlierByThread,
        };
        for (const bot of allBots) {
          threads = takeLatestPage(threads, bot.threadId, bot);
        }
        return {
          ...threads,
          allBots,
          liveBusySeq70,
          liveActivityByThread: keepKeys(state.liveActivityByThread, isBusy),
          streamsSeq70: keepKeys(state.streamsSeq70, isBusy),
          engineQueues: takeEngineQueues(state, allBots, told),
          localQueue: keepSendable(state.localQueue, allBots),
          selection: chooseSelection(allBots, state.selection ?? readOpenThread(outside.tab)),
          coreError: null,
        };
      });
      return answer;
    },
  };
}

/** False when the bots could not be read. */
export async function readBotList(context: InnerContext): Promise<boolean> {
  const own = context.ownCore();
  try {
    await context.actions.refreshBots();
    return true;
  } catch (error) {
    own.set({ coreError: await describeError(error) });
    return false;
  }
}

/** Bots and routines together. */
export async function refreshCore(context: InnerContext): Promise<boolean> {
  const [isListLoaded] = await Promise.all([
    readBotList(context),
    context.actions.loadSection('routines'),
  ]);
  return isListLoaded;
}
