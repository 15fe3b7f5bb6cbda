import { createRecentSet } from '../recentSet';

const seen = createRecentSet(512);

/** Marks a screen message that has arrived while this page was open. */
export function markScreenMessageSeen(id: string): void {
  seen.add(id);
}

export const isScreenMessageSeen = (id: string) => id !== '' && seen.has(id);
