/**
 * Returns the first bot message that arrived after the `known` ones while the reader was not at
 * the end. `ids` contains all messages, `fromBots` only those of bots.
 */
export function findFirstUnseen(
  unseenId: string | null,
  known: string[],
  { ids, fromBots }: { ids: string[]; fromBots: string[] },
  isFollowing: boolean,
): string | null {
  if (unseenId !== null && fromBots.includes(unseenId)) return unseenId;
  if (isFollowing || unseenId !== null) return null;
  // Older messages may have been added too, by scrolling up or by the first load of the thread.
  // They do not count as new.
  const last = ids.indexOf(known.at(-1) ?? '');
  if (last < 0) return null;
  const newer = new Set(ids.slice(last + 1));
  return fromBots.find((id) => newer.has(id)) ?? null;
}

export const countFrom = (ids: string[], id: string | null): number =>
  id !== null && ids.includes(id) ? ids.length - ids.indexOf(id) : 0;
