/**
 * The first message of a bot that has come since `known`, when the reader was not at the end.
 * `ids` names all messages, `fromBots` those that can be news.
 */
export function firstUnseen(
  unseenId: string | null,
  known: string[],
  { ids, fromBots }: { ids: string[]; fromBots: string[] },
  isFollowing: boolean,
): string | null {
  if (unseenId !== null && fromBots.includes(unseenId)) return unseenId;
  if (isFollowing || unseenId !== null) return null;
  // Older messages come as well, when the reader asks for them or when the thread is read for the
  // first time; they are not news.
  const last = ids.indexOf(known.at(-1) ?? '');
  if (last < 0) return null;
  const newer = new Set(ids.slice(last + 1));
  return fromBots.find((id) => newer.has(id)) ?? null;
}

export const countFrom = (ids: string[], id: string | null): number =>
  id !== null && ids.includes(id) ? ids.length - ids.indexOf(id) : 0;
