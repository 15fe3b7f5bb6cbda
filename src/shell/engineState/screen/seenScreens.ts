import { createRecentSet } from '../recentSet';

const seen = createRecentSet(512);

/** Notes a screen message that arrived while this page was open. */
export function markScreenMessageSeen(id: string): void {
  seen.add(id);
}

export const isScreenMessageSeen = (id: string) => id !== '' && seen.has(id);
