import { createRecentSet } from '../recentSet';

const seen = createRecentSet(512);

/**
 * Remembers a message with a screenshot that has arrived while this page was open. Older
 * screenshots do not open the side panel.
 */
export function markScreenMessageSeen(id: string): void {
  seen.add(id);
}

export const isScreenMessageSeen = (id: string) => id !== '' && seen.has(id);
