import { tidyThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import type { EngineState, Selection } from '../../../shell/engineState/types';
import { leaveThread } from '../../../shell/screens/leaveThread';
import type { Navigation } from '../../../shell/screens/navigation';
import { offerToBringBack } from '../../../shell/screens/openThread';

/** Puts a thread away, and offers the way back. */
export async function archiveThread(
  engine: EngineState,
  navigation: Navigation,
  { botId, threadId }: Selection,
): Promise<void> {
  const isOpen = navigation.get().recentSelections.some((tab) => tab.threadId === threadId);
  try {
    await tidyThread(engine.api, botId, threadId, { archived: true });
    if (isOpen) await leaveThread(engine, navigation, { botId, threadId });
    else await offerToBringBack(engine, botId, threadId);
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}
