import { type BotAppearance, getBotAppearance } from '../../../engine/botAppearance';
import type { Bot } from '../../../engine/records/types';
import { botColorToFamily } from './eyeFamilies';

/**
 * Returns the eye chosen on this device, otherwise one in the bot's colour, otherwise `fallback`,
 * which the bot list selected. Null means the default eye of the bot's seed.
 */
export function resolveEyeLook(
  bot: Pick<Bot, 'id' | 'color'>,
  fallback?: BotAppearance,
): BotAppearance | null {
  const chosen = getBotAppearance(bot.id);
  if (chosen) return chosen;
  const family = botColorToFamily(bot.color);
  if (family) return { family, variant: fallback?.variant ?? 0 };
  return fallback ? { family: fallback.family, variant: fallback.variant } : null;
}
