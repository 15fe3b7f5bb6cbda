import { asRecord, numberOrNull } from '../../../engine/records/coerce';
import type { Thread } from '../../../engine/records/types';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { storedValue } from '../../../engine/storedValue';
import { getUpdatedAt } from '../../mainBot';

/** When the user last opened each failure thread on this device, by thread id. */
export const seenIncidents = storedValue<Record<string, unknown>>({
  key: 'tolva-seq60-incidents-seen',
  initial: {},
  read: (text) => asRecord(JSON.parse(text)),
  write: JSON.stringify,
});

export function markIncidentSeen(thread: Thread): void {
  // The engine's clock may be ahead of the device's clock.
  const at = Math.max(Date.now(), getUpdatedAt(thread));
  seenIncidents.set({ ...seenIncidents.read(), [thread.threadId]: at });
}

export function incidentUnreadCount(
  thread: Thread,
  inbox: InboxItem[],
  seen: Record<string, unknown>,
): number {
  const waiting = inbox.filter(
    ({ read, done, origin }) => !read && !done && origin?.threadId === thread.threadId,
  );
  if (waiting.length > 0) return waiting.length;
  return getUpdatedAt(thread) > (numberOrNull(seen[thread.threadId]) ?? 0) ? 1 : 0;
}
