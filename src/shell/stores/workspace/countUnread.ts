/*
 * Reduces the inbox to a number for each thread; a thread without unread answers has no key, not a
 * zero.
 */
import type { InboxItem } from '../../../engine/records/workspaceTypes';

/** Counts the unread answers of each thread. */
export function countUnread(inbox: InboxItem[]): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const { kind, read, origin } of inbox) {
    if (kind !== 'answer' || read || !origin) continue;
    counts[origin.threadId] = (counts[origin.threadId] ?? 0) + 1;
  }
  return counts;
}
