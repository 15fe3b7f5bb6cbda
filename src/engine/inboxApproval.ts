import { c9IntentFromLink } from './approvalLinks';
import type { InboxItem } from './records/workspaceTypes';

// The limit of 500 characters keeps the search fast in texts that consist of brackets.
const linkInText =
  /(?<=^|[\s(<"'])(?:tolva:\/\/c9\/|[^\s()\]<>"']{0,500}?(?:[?#&]c9=|\/c9\/approve\/)(?=cmi_[0-9a-f]{32}))[^\s)\]>"']*/gi;

/** Returns the id of the action that an inbox item asks to approve, or null for other items. */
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
