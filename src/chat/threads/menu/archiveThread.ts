import { tidyThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import type { EngineState } from '../../../shell/engineState/types';
import { leaveThread } from '../../../shell/screens/leaveThread';
import type { Navigation } from '../../../shell/screens/navigation';

/** Puts the open thread away. */
export async function archiveThread(engine: EngineState, navigation: Navigation): Promise<void> {
  const { selection } = engine.get();
  if (!selection) return;
  try {
    await tidyThread(engine.api, selection.botId, selection.threadId, { archived: true });
    await leaveThread(engine, navigation, selection);
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}
