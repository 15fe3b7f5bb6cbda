/** The first of the messages that have come since `known`, when the reader was not at the end. */
export function firstUnseen(
  unseenId: string | null,
  known: string[],
  ids: string[],
  isFollowing: boolean,
): string | null {
  if (unseenId !== null && ids.includes(unseenId)) return unseenId;
  if (isFollowing || unseenId !== null) return null;
  // Older messages come as well, when the reader asks for them; they are not news.
  const last = known.at(-1);
  const next = last === undefined ? 0 : ids.indexOf(last) + 1;
  const isRead = last !== undefined && next === 0;
  return isRead ? null : (ids[next] ?? null);
}

export const countFrom = (ids: string[], id: string | null): number =>
  id !== null && ids.includes(id) ? ids.length - ids.indexOf(id) : 0;
