import type { Bot } from '../../../engine/records/types';
import { mainThreadOf } from '../../engineState/threads/bots';
import type { Workspace } from '../../screens/useWorkspace';

/** Goes to what a bot has answered unseen, else to its main thread. */
export function openBot(
  { engine, workspaceStore }: Pick<Workspace, 'engine' | 'workspaceStore'>,
  bot: Bot,
): void {
  const { threadId } = workspaceStore.get().botNews[bot.id] ?? {};
  // An answer that its user has marked as unread does not bar the way to the main thread.
  const isElsewhere = threadId !== engine.get().selection?.threadId;
  const news = isElsewhere && bot.tasks.find((task) => task.threadId === threadId);
  engine.selectThread(bot.id, news ? news.threadId : mainThreadOf(bot));
}
