import { isRecord } from './records/coerce';
import type { Bot } from './records/types';
import { storedValue } from './storedValue';

export const sharedBotsKey = 'tolva_iux_shared_bots_v1';

/** Bots that others share with this person: bot id to the record of its sharing. */
export const sharedBots = storedValue<Readonly<Record<string, unknown>>>({
  key: sharedBotsKey,
  initial: Object.freeze({}),
  read(text) {
    const stored: unknown = JSON.parse(text);
    return isRecord(stored) ? stored : undefined;
  },
  write: JSON.stringify,
});

export const readSharedBots = sharedBots.read;

export function hasSharedBot(botId: string): boolean {
  const bots = readSharedBots();
  return Object.hasOwn(bots, botId) && Boolean(bots[botId]);
}

/** Somebody has lent the bot once, and does so no longer. */
export const hasLoanEnded = (bot: Pick<Bot, 'shared'> | null | undefined): boolean =>
  bot?.shared?.status === 'expired_readonly';

/** Whether somebody else lends the bot. Null is the engine's word that nobody does. */
export const isSharedBot = (bot: Pick<Bot, 'id' | 'shared'>): boolean =>
  bot.shared === undefined ? hasSharedBot(bot.id) : bot.shared !== null && !hasLoanEnded(bot);
