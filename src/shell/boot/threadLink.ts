import { tabStorage } from '../../engine/deviceStorage';
import { replaceAddress } from '../device/replaceAddress';
import { saveOpenThread } from '../engineState/threads/openThreadStorage';
import type { Selection } from '../engineState/types';

/** The thread that the page's address names. Null once it has been opened. */
export const linkedThread: { thread: Selection | null } = { thread: null };

/**
 * Makes the page start with the thread that its address names, and removes the thread from the
 * address.
 */
export function consumeThreadLink(page: Window): void {
  const address = new URL(page.location.href);
  const { searchParams } = address;
  const [botId, threadId] = [searchParams.get('bot'), searchParams.get('thread')];
  if (!botId || !threadId) return;
  linkedThread.thread = { botId, threadId };
  saveOpenThread(linkedThread.thread, tabStorage);
  for (const name of ['bot', 'thread']) searchParams.delete(name);
  replaceAddress(page, address.pathname + address.search + address.hash);
}
