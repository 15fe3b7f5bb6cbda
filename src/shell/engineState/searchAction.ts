import { activateThread, getThreadMetadata } from '../../engine/endpoints/threads';
import type { SearchResult } from '../../engine/records/workspaceTypes';
import type { InnerContext } from './context';
import { addThread, getMainThreadId, isArchivedBot } from './threads/bots';

export function createSearchAction(context: InnerContext) {
  const { api, core } = context;
  let lastRequest = 0;
  return {
    /**
     * Resolves to false if the result cannot be opened. If the user opens something else while an
     * older thread is loading, that stays open.
     */
    async openSearchResult(
      hit: Pick<SearchResult, 'botId' | 'threadId' | 'type'>,
    ): Promise<boolean> {
      const { selection } = core.get();
      // Archived bots cannot be opened.
      const bot = core
        .get()
        .allBots.find((other) => other.id === hit.botId && !isArchivedBot(other));
      if (!bot) return false;
      const main = getMainThreadId(bot);
      const threadId = hit.type === 'bot' ? main : hit.threadId || main;
      const isListed =
        threadId === main ||
        bot.tasks.some((task) => task.threadId === threadId && !task.archivedAt);
      if (!isListed && (hit.type === 'thread' || hit.type === 'message')) {
        const thread = await getThreadMetadata(api, bot.id, threadId);
        // Of the archived threads, only imported ones and runs of routines can be opened.
        const canOpenFromArchive = thread?.importedFrom !== undefined || thread?.automation;
        if (!thread || (thread.archivedAt && !canOpenFromArchive)) return false;
        const number = ++lastRequest;
        await activateThread(api, bot.id, threadId);
        await context.actions.refreshBots();
        const { archivedAt: _, ...opened } = thread;
        core.set(({ allBots }) => ({ allBots: addThread(allBots, bot.id, opened) }));
        const hasMoved = core.get().selection?.threadId !== selection?.threadId;
        if (number !== lastRequest || hasMoved) return true;
      }
      context.actions.selectThread(bot.id, threadId);
      return true;
    },
  };
}
