import { isRecord } from './records/coerce';
import type { Bot } from './records/types';
import { storedValue } from './storedValue';

export const sharedBotsKey = 'tolva_iux_shared_bots_v1';

/**
 * The bots that other people share with this user, as stored on this device. The key is the id of
 * the bot, the value describes what is shared.
 */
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

export const hasLoanEnded = (bot: Pick<Bot, 'shared'> | null | undefined): boolean =>
  bot?.shared?.status === 'expired_readonly';

/** `shared` is null if the engine reports that the bot is not shared. */
export const isSharedBot = (bot: Pick<Bot, 'id' | 'shared'>): boolean =>
  bot.shared === undefined ? hasSharedBot(bot.id) : bot.shared !== null && !hasLoanEnded(bot);
