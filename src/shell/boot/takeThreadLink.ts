import { tabStorage } from '../../engine/deviceStorage';
import { replaceAddress } from '../device/replaceAddress';
import { saveOpenThread } from '../engineState/threads/openThread';
import type { Selection } from '../engineState/types';

/** The chat that the address has named, until somebody has gone there. */
export const linked: { thread: Selection | null } = { thread: null };

/** Lets the page begin with the chat that its address names, and takes it out of the address. */
export function takeThreadLink(page: Window): void {
  const address = new URL(page.location.href);
  const { searchParams } = address;
  const [botId, threadId] = [searchParams.get('bot'), searchParams.get('thread')];
  if (!botId || !threadId) return;
  linked.thread = { botId, threadId };
  saveOpenThread(linked.thread, tabStorage);
  for (const name of ['bot', 'thread']) searchParams.delete(name);
  replaceAddress(page, address.pathname + address.search + address.hash);
}
