/*
 * Chooses the bot of a room that best fits a text, by comparing its words with each bot's name,
 * title and description. Those are read from the original in the owner's workspace; missing or
 * hidden bots drop out, so the result may be undefined.
 */
import { type Workspace, workspaceOf } from '../context';
import { findBot } from '../workspaces/bots/bots';
import type { Room } from '../workspaces/rooms';
import type { RoomBot } from './roomBots';

const longWordsIn = (text: string): string[] => text.toLowerCase().match(/\p{L}{4,}/gu) ?? [];

/** Two words match if their first five letters are equal. */
export function countMatchingWords(message: string, description: string): number {
  // Words under four letters are ignored. "painter" matches "painting" through "paint", but "plan"
  // does not match "plans".
  const beginnings = new Set(longWordsIn(description).map((word) => word.slice(0, 5)));
  return new Set(longWordsIn(message).filter((word) => beginnings.has(word.slice(0, 5)))).size;
}

/** Among equally good matches, the bot that spoke last is preferred. */
export function pickBot(
  workspace: Workspace,
  { threadId }: Room,
  bots: RoomBot[],
  text: string,
): RoomBot | undefined {
  const last = workspace.db.first<{ botId: string }>(
    'SELECT botId FROM queue WHERE threadId = ? ORDER BY seq DESC LIMIT 1',
    threadId,
  )?.botId;
  const ranked = bots.flatMap((one) => {
    const source = findBot(workspaceOf(workspace, one.ownerId), one.id);
    if (!source || source.settings.hidden) return [];
    const { name, title = '', description = '' } = source.settings;
    const matchCount = countMatchingWords(text, `${name} ${title} ${description}`);
    // Half a point only breaks ties: 2 matches become 2.5, which beats 2 but not 3.
    return { one, fit: matchCount + (one.bot.id === last ? 0.5 : 0) };
  });
  return ranked.toSorted((one, other) => other.fit - one.fit)[0]?.one;
}
