import { storedValue } from '../engine/storedValue';

const MAX_RENTED_BOTS = 50;

const rentedBots = storedValue<readonly string[]>({
  key: 'tolva_r19_rented_bots',
  initial: [],
  read(text) {
    const ids: unknown = JSON.parse(text);
    return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : undefined;
  },
  write: JSON.stringify,
});

/**
 * The ids of the bots that other people have shared with the user of this device, the newest
 * last.
 */
export const getRentedBots = (): readonly string[] => rentedBots.read();
export const hasRentedBots = (): boolean => getRentedBots().length > 0;

export function addRentedBot(botId: string): void {
  const known = getRentedBots();
  if (botId && !known.includes(botId)) rentedBots.set([...known, botId].slice(-MAX_RENTED_BOTS));
}
