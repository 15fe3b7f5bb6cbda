import { activateThread } from '../../engine/endpoints/threads';
import { emitPageEvent } from '../../engine/pageEvents';
import type { EngineState } from '../../shell/engineState/types';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import type { SearchEntry } from './entries';
import { markedWords } from './markedWords';

/** Shows a message that was found, also when another version of the answer is on the screen. */
async function showMessage(engine: EngineState, entry: SearchEntry, id: string): Promise<void> {
  const { botId, threadId } = entry;
  if (!threadId) return;
  const words = markedWords(entry.snippet);
  const show = () => lazyFunctions.showMessage(engine, { botId, threadId, id, words });
  await show();
  const { selection, selectedMessages, selectedMessagesAllSeq65 } = engine.get();
  const isHidden =
    selection?.threadId === threadId &&
    selectedMessagesAllSeq65.some((message) => message.id === id) &&
    !selectedMessages.some((message) => message.id === id);
  if (isHidden && (await engine.switchBranchSeq65(id))) await show();
}

/** Goes to what was found, and brings its chat back if it lies in the archive. Resolves to whether it
 * is still there. */
export async function openEntry(engine: EngineState, entry: SearchEntry): Promise<boolean> {
  const { type, messageId, botId, threadId, roomId, isPutAway } = entry;
  if (type === 'setting' || type === 'more') return false;
  if (roomId) {
    // It says itself when its door has been closed since.
    emitPageEvent('tolva:r20a', { view: 'open', roomId, messageId });
    return true;
  }
  if (isPutAway && threadId) await activateThread(engine.api, botId, threadId);
  const isOpen = await engine.openSearchResult({ ...entry, type });
  if (isOpen && messageId) void showMessage(engine, entry, messageId);
  return isOpen;
}
