import { getThreadMetadata } from '../../../engine/endpoints/threads';
import type { Bot } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import { watch } from '../watch';
import { addThread, findThread, hasThread } from './bots';

/** Asks for these threads, each with its bot, and adds those that are there. */
export async function addUnnamed(
  { api, core }: InnerContext,
  bots: Bot[],
  unnamed: [threadId: string, botId: string][],
): Promise<Bot[]> {
  // A page does not open with what was put away meanwhile.
  const isOpening = core.get().selection === null;
  const answers = unnamed.map(async ([threadId, botId]) => {
    const thread = await getThreadMetadata(api, botId, threadId).catch(() => null);
    return thread && !(isOpening && thread.archivedAt) ? { botId, thread } : null;
  });
  return (await Promise.all(answers)).reduce(
    (all, found) => (found ? addThread(all, found.botId, found.thread) : all),
    bots,
  );
}

/** Asks for each thread that is opened without being named in the list of bots, as from a bookmark. */
export function nameSelected(context: InnerContext): () => void {
  const { core } = context;
  return watch(core, ['selection'], async ({ allBots, selection }) => {
    const bot = allBots.find(({ id }) => id === selection?.botId);
    if (!selection || !bot || hasThread(bot, selection.threadId)) return;
    const { botId, threadId } = selection;
    const own = context.ownCore();
    const thread = findThread(
      await addUnnamed(context, [bot], [[threadId, botId]]),
      botId,
      threadId,
    );
    if (thread) own.set((state) => ({ allBots: addThread(state.allBots, botId, thread) }));
  });
}
