import type { Bot } from '../../engine/records/types';
import { findThread, getMainThreadId } from '../engineState/threads/bots';
import type { EngineState, Selection } from '../engineState/types';
import type { Navigation } from './navigation';
import { offerThreadRestore } from './openThread';

type Tabs = Pick<Navigation, 'get' | 'closeTab'>;

/**
 * Closes the tab of an archived thread, opens the main thread of its bot, and offers to restore
 * the archived one.
 */
export async function closeArchivedThread(
  engine: EngineState,
  navigation: Tabs,
  { botId, threadId }: Selection,
): Promise<void> {
  const { allBots, selection } = engine.get();
  const bot = allBots.find(({ id }) => id === botId);
  // This function runs after the user's click and again after the engine's event. The second
  // time, the tab is already closed.
  if (!bot || !navigation.get().recentSelections.some((tab) => tab.threadId === threadId)) return;
  // The user may have opened another thread meanwhile.
  if (selection?.threadId === threadId) engine.selectThread(botId, getMainThreadId(bot));
  navigation.closeTab(threadId);
  await offerThreadRestore(engine, botId, threadId);
}

/**
 * Closes the tabs of threads that were archived elsewhere, for example by their bot. A thread
 * that was opened from the archive stays open. Returns a function that stops it.
 */
export function watchArchivedThreads(engine: EngineState, navigation: Tabs): () => void {
  let known: Bot[] | null = null;
  const check = () => {
    const before = known;
    known = engine.get().allBots;
    if (known === before) return;
    for (const tab of navigation.get().recentSelections) {
      const thread = findThread(known, tab.botId, tab.threadId);
      const earlier = before && findThread(before, tab.botId, tab.threadId);
      // None of the threads with which a page starts is archived. If one is archived at the first
      // check, that has happened since then.
      const wasOpen = !before || (earlier && !earlier.archivedAt);
      // Runs of a routine are archived automatically, and the user can still read them.
      const isNewlyArchived = thread?.archivedAt && !thread.automation && wasOpen;
      if (isNewlyArchived) closeArchivedThread(engine, navigation, tab).catch(() => {});
    }
  };
  check();
  return engine.subscribe(check);
}
