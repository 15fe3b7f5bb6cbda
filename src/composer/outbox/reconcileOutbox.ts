import { collapseWhitespace } from '../../engine/collapseWhitespace';
import type { Message } from '../../engine/records/types';
import { isLocalRow } from '../../shell/engineState/messages/messageCache';
import type { OutboxItem } from './types';

export interface ReconciledOutbox {
  /** Messages that the thread does not contain yet. The feed displays them. */
  visible: OutboxItem[];
  /** Messages whose send ids the thread contains. They need no delivery. */
  acknowledged: OutboxItem[];
  /** Messages that probably are in the thread. They are hidden, but still delivered. */
  matchedLegacy: OutboxItem[];
}

/** Compares the waiting messages of a thread with the messages that the thread already contains. */
export function reconcileOutbox(
  items: OutboxItem[],
  messages: Message[],
  window = 5000,
): ReconciledOutbox {
  const result: ReconciledOutbox = { visible: [], acknowledged: [], matchedLegacy: [] };
  if (items.length === 0) return result;
  const storedSendIds = new Set<string>();
  const sending = new Set<string>();
  const candidates = new Set<Message>();
  for (const message of messages) {
    if (message.sendId) (isLocalRow(message) ? sending : storedSendIds).add(message.sendId);
    else if (message.role === 'user') candidates.add(message);
  }

  /**
   * Older engines return no send id. A message with the same text that was written at the same
   * time or later counts as the same one.
   */
  const matchByText = ({ text, createdAt, attachments }: OutboxItem): boolean => {
    const wanted = collapseWhitespace(text);
    if (!wanted) return false;
    for (const message of candidates) {
      if (message.at < createdAt - window) continue;
      const found = collapseWhitespace(message.text);
      // The engine appends references to the attachments to the text.
      if (found !== wanted && !(attachments.length > 0 && found.startsWith(wanted))) continue;
      candidates.delete(message);
      return true;
    }
    return false;
  };

  for (const item of items) {
    if (storedSendIds.has(item.sendId)) result.acknowledged.push(item);
    else if (sending.has(item.sendId) || matchByText(item)) result.matchedLegacy.push(item);
    else result.visible.push(item);
  }
  return result;
}
