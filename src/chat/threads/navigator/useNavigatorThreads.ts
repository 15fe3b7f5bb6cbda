/*
 * Prepares the thread list of one bot for the navigator. The pages load threads for the current
 * query, filterThreads merges them with the threads in the bot's record and drops those that do
 * not belong in the list, and groupThreads sorts the rest into sections.
 */
import { useEffect, useMemo, useState } from 'react';
import { isIncidentThread, mainBotId } from '../../../bots/mainBot';
import { botFolders } from '../../../engine/endpoints/folders';
import type { Bot, Thread } from '../../../engine/records/types';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import {
  createThreadPages,
  isThreadListed,
  mergeThreads,
} from '../../../shell/engineState/threads/createThreadPages';
import type { EngineState } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import { groupThreads } from './threadSections';

/** Returns the bot's threads without the main thread, filtered by the search. */
function filterThreads(bot: Bot, loaded: Thread[], isSearching: boolean, isMainBot: boolean) {
  const mainId = getMainThreadId(bot);
  // During a search the threads from the bot's record count only if the pages also hold them,
  // because the record is not filtered by the query.
  const found = new Set(loaded.map(({ threadId }) => threadId));
  const hasOwnRow = (thread: Thread) => isMainBot && isIncidentThread(thread);
  return mergeThreads(bot.tasks, loaded).filter(
    (thread) =>
      isThreadListed(thread, isSearching) &&
      thread.threadId !== mainId &&
      !hasOwnRow(thread) &&
      (!isSearching || found.has(thread.threadId)),
  );
}

export function useNavigatorThreads(engine: EngineState, bot: Bot, query: string) {
  // The initializer runs once per mounted component, so later renders keep the same pages and what
  // they have loaded.
  const [pages] = useState(() => createThreadPages(engine.api));
  const isMainBot = useStore(engine, (state) => mainBotId(state.bots) === bot.id);
  const { threads: loaded, isLoading, error, hasMore } = useStore(pages, (state) => state);
  useEffect(() => pages.show(bot.id, query), [pages, bot.id, query]);
  useEffect(() => pages.update(bot.tasks), [pages, bot.tasks]);

  // A query of only spaces is no search, so the threads of the record stay listed.
  const isSearching = query.trim() !== '';
  const threads = useMemo(
    () => filterThreads(bot, loaded, isSearching, isMainBot),
    [bot, loaded, isSearching, isMainBot],
  );
  // The time is read only when the threads or the bot change. A thread does not move from recent
  // to quiet merely because time passes.
  const sections = useMemo(
    () => groupThreads(threads, new Set(botFolders(bot).map(({ id }) => id)), Date.now()),
    [threads, bot],
  );
  return { pages, threads, sections, isLoading, error, hasMore, isSearching, isMainBot };
}
