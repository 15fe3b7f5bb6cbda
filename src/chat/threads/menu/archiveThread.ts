import { tidyThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import { mainThreadOf } from '../../../shell/engineState/threads/bots';
import type { EngineState } from '../../../shell/engineState/types';
import type { Navigation } from '../../../shell/screens/navigation';
import { offerToBringBack } from '../../../shell/screens/openThread';

/** Puts the open thread away, goes on in the main one of its bot, and offers the way back. */
export async function archiveThread(
  engine: EngineState,
  navigation: Pick<Navigation, 'closeTab'>,
): Promise<void> {
  const { selectedBot: bot, selection } = engine.get();
  if (!bot || !selection) return;
  const { botId, threadId } = selection;
  try {
    await tidyThread(engine.api, botId, threadId, { archived: true });
    // The user may have gone elsewhere meanwhile.
    if (engine.get().selection?.threadId === threadId) {
      engine.selectThread(botId, mainThreadOf(bot));
    }
    navigation.closeTab(threadId);
    await offerToBringBack(engine, botId, threadId);
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}
