import { updateThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import { hasFullAccess } from '../../../engine/session';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import type { EngineState, Selection } from '../../../shell/engineState/types';
import { closeArchivedThread } from '../../../shell/screens/closeArchivedThread';
import type { Navigation } from '../../../shell/screens/navigation';
import { offerThreadRestore } from '../../../shell/screens/openThread';

/** Archives a thread and offers to undo this. */
export async function archiveThread(
  engine: EngineState,
  navigation: Navigation,
  { botId, threadId }: Selection,
): Promise<void> {
  const isOpen = navigation.get().recentSelections.some((tab) => tab.threadId === threadId);
  try {
    await updateThread(engine.api, botId, threadId, { archived: true });
    if (isOpen) await closeArchivedThread(engine, navigation, { botId, threadId });
    else await offerThreadRestore(engine, botId, threadId);
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}

/**
 * Returns the function that archives the open chat. Undefined for the main chat, which cannot be
 * archived, and on devices without full access.
 */
export function getChatArchiver(engine: EngineState, navigation: Navigation) {
  const state = engine.get();
  const { selection, selectedBot } = state;
  if (!selection || !selectedBot || !hasFullAccess(state)) return undefined;
  if (selection.threadId === getMainThreadId(selectedBot)) return undefined;
  return () => void archiveThread(engine, navigation, selection);
}
