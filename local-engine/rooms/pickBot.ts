import { type Workspace, workspaceOf } from '../context';
import { lookUpBot } from '../homes/bots/bots';
import type { Room } from '../homes/rooms';
import type { RoomBot } from './roomBots';

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}{4,}/gu) ?? [];

/** How many words of a message begin like one by which a bot is described. */
export function countFitting(message: string, description: string): number {
  const known = new Set(wordsOf(description).map((word) => word.slice(0, 5)));
  return new Set(wordsOf(message).filter((word) => known.has(word.slice(0, 5)))).size;
}

/** The bot whose work a message is about; of several the one that has spoken last. */
export function pickBot(
  home: Workspace,
  { threadId }: Room,
  bots: RoomBot[],
  text: string,
): RoomBot | undefined {
  const last = home.db.first<{ botId: string }>(
    'SELECT botId FROM queue WHERE threadId = ? ORDER BY seq DESC LIMIT 1',
    threadId,
  )?.botId;
  const ranked = bots.flatMap((one) => {
    const source = lookUpBot(workspaceOf(home, one.ownerId), one.id);
    if (!source || source.settings.hidden) return [];
    const { name, title = '', description = '' } = source.settings;
    const fitting = countFitting(text, `${name} ${title} ${description}`);
    return { one, fit: fitting + (one.bot.id === last ? 0.5 : 0) };
  });
  return ranked.toSorted((one, other) => other.fit - one.fit)[0]?.one;
}
