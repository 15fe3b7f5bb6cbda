import { activateThread } from '../../engine/endpoints/threads';
import { emitPageEvent } from '../../engine/pageEvents';
import type { EngineState } from '../../shell/engineState/types';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import { getMarkedTexts } from './SearchSnippet';
import type { SearchEntry } from './searchEntries';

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
  // The user may have opened another chat while this one was loading.
  const isShown = engine.get().selection?.threadId === threadId;
  if (isOpen && isShown && messageId && threadId) {
    const words = getMarkedTexts(entry.snippet);
    void lazyFunctions.showMessage(engine, { botId, threadId, id: messageId, words });
  }
  return isOpen;
}
