import type { Message } from '../../engine/records/types';
import { isLocalRow } from '../../shell/engineState/messages/messageCache';
import type { OutboxItem } from './types';

export interface Reconciled {
  /** Not on the thread yet: shown in the feed. */
  visible: OutboxItem[];
  /** Their send ids stand on messages of the thread. */
  acknowledged: OutboxItem[];
  /** On the thread as well, but not surely there for good: hidden, and still delivered. */
  matchedLegacy: OutboxItem[];
}

const collapse = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Sets the waiting messages of one thread against what the thread already shows. */
export function reconcileOutbox(
  items: OutboxItem[],
  messages: Message[],
  window = 5000,
): Reconciled {
  const result: Reconciled = { visible: [], acknowledged: [], matchedLegacy: [] };
  if (items.length === 0) return result;
  const stored = new Set<string>();
  const underWay = new Set<string>();
  const candidates = new Set<Message>();
  for (const message of messages) {
    if (message.sendId) (isLocalRow(message) ? underWay : stored).add(message.sendId);
    else if (message.role === 'user') candidates.add(message);
  }

  /** An older engine does not tell the send id, so the same words shortly after are the message. */
  const takeSameText = ({ text, createdAt, attachments }: OutboxItem): boolean => {
    const wanted = collapse(text);
    if (!wanted) return false;
    for (const message of candidates) {
      if (message.at < createdAt - window) continue;
      const found = collapse(message.text);
      // The engine puts references to the files behind the text.
      if (found !== wanted && !(attachments.length > 0 && found.startsWith(wanted))) continue;
      candidates.delete(message);
      return true;
    }
    return false;
  };

  for (const item of items) {
    if (stored.has(item.sendId)) result.acknowledged.push(item);
    else if (underWay.has(item.sendId) || takeSameText(item)) result.matchedLegacy.push(item);
    else result.visible.push(item);
  }
  return result;
}
