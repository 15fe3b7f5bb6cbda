import { activateThread } from '../../engine/endpoints/threads';
import { emitPageEvent } from '../../engine/pageEvents';
import type { EngineState } from '../../shell/engineState/types';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import { getMarkedTexts } from './SearchSnippet';
import type { SearchEntry } from './searchEntries';

/**
 * Scrolls to a message. Switches to its branch first if another version of the response is shown.
 */
async function showMessage(engine: EngineState, entry: SearchEntry, id: string): Promise<void> {
  const { botId, threadId } = entry;
  if (!threadId) return;
  const markedTexts = getMarkedTexts(entry.snippet);
  const show = () => lazyFunctions.showMessage(engine, { botId, threadId, id, words: markedTexts });
  await show();
  const { selection, selectedMessages, selectedMessagesAllSeq65 } = engine.get();
  const isHidden =
    selection?.threadId === threadId &&
    selectedMessagesAllSeq65.some((message) => message.id === id) &&
    !selectedMessages.some((message) => message.id === id);
  if (isHidden && (await engine.switchBranchSeq65(id))) await show();
}

/**
 * Opens a search result and restores its chat if it is archived. Resolves to false if the result
 * no longer exists.
 */
export async function openEntry(engine: EngineState, entry: SearchEntry): Promise<boolean> {
  const { type, messageId, botId, threadId, roomId, isPutAway } = entry;
  if (type === 'setting' || type === 'more') return false;
  if (roomId) {
    // Returns true in any case. If the user no longer has access, the room itself shows a
    // message.
    emitPageEvent('tolva:r20a', { view: 'open', roomId, messageId });
    return true;
  }
  if (isPutAway && threadId) await activateThread(engine.api, botId, threadId);
  const isOpen = await engine.openSearchResult({ ...entry, type });
  if (isOpen && messageId) void showMessage(engine, entry, messageId);
  return isOpen;
}
