import { type BotAppearance, getBotAppearance } from '../../../engine/botAppearance';
import type { Bot } from '../../../engine/records/types';
import { botColorToFamily } from './families';

/**
 * The eye that a bot wears: the one chosen on this device, else one in the colour that the engine
 * knows, else the `fallback` that a list picked for it. Null leaves the bot the eye of its seed.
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
