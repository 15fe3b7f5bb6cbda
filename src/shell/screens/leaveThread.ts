import type { Bot } from '../../engine/records/types';
import { findThread, mainThreadOf } from '../engineState/threads/bots';
import type { EngineState, Selection } from '../engineState/types';
import type { Navigation } from './navigation';
import { offerToBringBack } from './openThread';

type Tabs = Pick<Navigation, 'get' | 'closeTab'>;

/** After a thread was put away: its tab goes, the main one of its bot takes its place, and the way
 * back is offered. */
export async function leaveThread(
  engine: EngineState,
  navigation: Tabs,
  { botId, threadId }: Selection,
): Promise<void> {
  const { allBots, selection } = engine.get();
  const bot = allBots.find(({ id }) => id === botId);
  // Both the press and the engine's word of it lead here.
  if (!bot || !navigation.get().recentSelections.some((tab) => tab.threadId === threadId)) return;
  // The user may have gone elsewhere meanwhile.
  if (selection?.threadId === threadId) engine.selectThread(botId, mainThreadOf(bot));
  navigation.closeTab(threadId);
  await offerToBringBack(engine, botId, threadId);
}

/** Leaves each thread that somebody else puts away, such as its bot. What was opened in the archive
 * stays. The result ends it. */
export function followArchive(engine: EngineState, navigation: Tabs): () => void {
  let known: Bot[] | null = null;
  const look = () => {
    const before = known;
    known = engine.get().allBots;
    if (known === before) return;
    for (const tab of navigation.get().recentSelections) {
      const thread = findThread(known, tab.botId, tab.threadId);
      const earlier = before && findThread(before, tab.botId, tab.threadId);
      // A page opens no archived thread, but its bot may be quicker than this.
      const wasOpen = !before || (earlier && !earlier.archivedAt);
      // Runs of a routine go into the archive by themselves, and are there to be read.
      const isPutAway = thread?.archivedAt && !thread.automation && wasOpen;
      if (isPutAway) leaveThread(engine, navigation, tab).catch(() => {});
    }
  };
  look();
  return engine.subscribe(look);
}
