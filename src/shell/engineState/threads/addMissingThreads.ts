import { getThreadMetadata } from '../../../engine/endpoints/threads';
import type { Bot } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import { watch } from '../watch';
import { addThread, findThread, hasThread } from './bots';

/**
 * Requests the metadata of threads that are missing in the bot list, and adds the threads that
 * exist.
 */
export async function addMissingThreads(
  { api, core }: InnerContext,
  bots: Bot[],
  missing: [threadId: string, botId: string][],
): Promise<Bot[]> {
  // When the page starts, it does not open a thread that was archived in the meantime.
  const isOpening = core.get().selection === null;
  const answers = missing.map(async ([threadId, botId]) => {
    const thread = await getThreadMetadata(api, botId, threadId).catch(() => null);
    return thread && !(isOpening && thread.archivedAt) ? { botId, thread } : null;
  });
  return (await Promise.all(answers)).reduce(
    (all, found) => (found ? addThread(all, found.botId, found.thread) : all),
    bots,
  );
}

/**
 * Loads the metadata of a selected thread that is missing in the bot list, for example one from a
 * bookmark.
 */
export function loadSelectedThread(context: InnerContext): () => void {
  const { core } = context;
  return watch(core, ['selection'], async ({ allBots, selection }) => {
    const bot = allBots.find(({ id }) => id === selection?.botId);
    if (!selection || !bot || hasThread(bot, selection.threadId)) return;
    const { botId, threadId } = selection;
    const sessionCore = context.getSessionCore();
    const thread = findThread(
      await addMissingThreads(context, [bot], [[threadId, botId]]),
      botId,
      threadId,
    );
    if (thread) sessionCore.set((state) => ({ allBots: addThread(state.allBots, botId, thread) }));
  });
}
