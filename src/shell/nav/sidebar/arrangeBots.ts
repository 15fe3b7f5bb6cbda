import type { Bot } from '../../../engine/records/types';

export const SIDEBAR_PINS = 4;

/**
 * Splits the bots into the pinned ones, in the order of their pins, and the others, in the
 * engine's order.
 */
export function arrangeBots(
  bots: Bot[],
  pins: string[],
  showMainBot: boolean,
): { pinned: Bot[]; rest: Bot[] } {
  const listed = showMainBot ? bots : bots.filter((bot) => !bot.isDefault);
  const pinned = pins
    .flatMap((id) => listed.find((bot) => bot.id === id) ?? [])
    .slice(0, SIDEBAR_PINS);
  return { pinned, rest: listed.filter((bot) => !pinned.includes(bot)) };
}
