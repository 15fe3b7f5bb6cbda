/*
 * Sets or clears a bot's archive flag in a copied list, and decides which archived bots may be
 * deleted.
 */
import type { Bot } from '../../../engine/records/types';

export const hiddenPatch = (hidden: boolean) => ({ hidden });

export function setBotHidden(bots: Bot[], botId: string, hidden: boolean): Bot[] {
  return bots.map((bot) => {
    if (bot.id !== botId) return bot;
    // An unhidden bot loses the key entirely instead of keeping a false value.
    const { hidden: _, ...rest } = bot;
    return hidden ? { ...rest, hidden } : rest;
  });
}

export function canDeleteForever(bot: Bot): boolean {
  return bot.hidden === true && !bot.movedAway && !bot.isDefault && !bot.chiefOfStaff;
}
