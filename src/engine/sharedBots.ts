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

/** Whether somebody else lends the bot. Null is the engine's word that this has ended. */
export const isSharedBot = ({ id, shared }: Pick<Bot, 'id' | 'shared'>): boolean =>
  shared !== null && (shared !== undefined || hasSharedBot(id));
