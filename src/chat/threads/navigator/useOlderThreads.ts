import { useEffect, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { createThreadPages } from './createThreadPages';

/** The open threads for which the bot's record has no room, page by page. */
export function useOlderThreads(bot: Bot, isWanted = true) {
  const { engine } = useWorkspace();
  const [pages] = useState(() => createThreadPages(engine.api));
  const state = useStore(pages, (state) => state);
  const hasOlder = isWanted && (bot.threadCounts?.open ?? 0) > bot.tasks.length;
  useEffect(() => (hasOlder ? pages.show(bot.id, '') : undefined), [pages, bot.id, hasOlder]);
  useEffect(() => pages.update(bot.tasks), [pages, bot.tasks]);
  return { ...state, loadMore: pages.loadMore };
}

export type OlderThreads = ReturnType<typeof useOlderThreads>;
