import { tabStorage } from '../../engine/deviceStorage';
import { loadLater } from '../../engine/loading/firstScreen';
import { replaceAddress } from '../device/replaceAddress';
import { saveShownRoom } from '../device/shownRoom';
import { saveOpenThread } from '../engineState/threads/openThread';
import type { EngineState, Selection } from '../engineState/types';

let linked: Selection | null = null;

/** Lets the page begin with the chat that its address names, and takes it out of the address. */
export function takeThreadLink(page: Window): void {
  const address = new URL(page.location.href);
  const { searchParams } = address;
  const [botId, threadId] = [searchParams.get('bot'), searchParams.get('thread')];
  if (!botId || !threadId) return;
  linked = { botId, threadId };
  saveOpenThread(linked, tabStorage);
  // It would stand before the chat.
  saveShownRoom(null);
  for (const name of ['bot', 'thread']) searchParams.delete(name);
  replaceAddress(page, address.pathname + address.search + address.hash);
}

/** The page could not begin with a chat that the list of bots does not hold: it is old, or put away. */
export async function followThreadLink(engine: EngineState): Promise<void> {
  const thread = linked;
  linked = null;
  if (!thread || engine.get().selection?.threadId === thread.threadId) return;
  const { openThread } = await loadLater(() => import('../screens/openThread'));
  await openThread(engine, thread.botId, thread.threadId);
}
