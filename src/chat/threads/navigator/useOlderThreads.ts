/*
 * Gives a component the bot's older threads page by page, and passes each change of the bot's own
 * list on to the pages.
 */
import { useEffect, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { createThreadPages } from '../../../shell/engineState/threads/createThreadPages';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

/**
 * Loads the bot's older threads that are not archived. The bot's record lists only the latest
 * threads.
 */
export function useOlderThreads(bot: Bot, isEnabled = true) {
  const { engine } = useWorkspace();
  const [pages] = useState(() => createThreadPages(engine.api));
  const state = useStore(pages, (state) => state);
  // Nothing is requested when the record already holds every open thread. With 30 open threads and
  // 20 in the record, 30 > 20 starts loading; a missing count is taken as 0 and loads nothing.
  const hasOlder = isEnabled && (bot.threadCounts?.open ?? 0) > bot.tasks.length;
  useEffect(() => (hasOlder ? pages.show(bot.id, '') : undefined), [pages, bot.id, hasOlder]);
  useEffect(() => pages.update(bot.tasks), [pages, bot.tasks]);
  return { ...state, loadMore: pages.loadMore };
}

export type OlderThreads = ReturnType<typeof useOlderThreads>;
