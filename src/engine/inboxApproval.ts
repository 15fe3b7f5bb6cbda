import { c9IntentFromLink } from './approvalLinks';
import type { InboxItem } from './records/workspaceTypes';

// The length is limited, because a text of brackets alone would otherwise be read again from each.
const linkInText =
  /(?<=^|[\s(<"'])(?:tolva:\/\/c9\/|[^\s()\]<>"']{0,500}?(?:[?#&]c9=|\/c9\/approve\/)(?=cmi_[0-9a-f]{32}))[^\s)\]>"']*/gi;

/** The action that an item of the inbox asks to confirm; null for any other item. */
export function c9IntentFromInboxItem(
  { title, text, message }: InboxItem,
  base: string,
): string | null {
  for (const [link] of [title, text, message?.text].join(' ').matchAll(linkInText)) {
    const intentId = c9IntentFromLink(link, base);
    if (intentId) return intentId;
  }
  return null;
}
