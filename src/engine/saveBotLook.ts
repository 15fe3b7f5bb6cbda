/*
 * Saves one bot's look by writing the whole map again, and tells the page only once the save has
 * succeeded.
 */
import { type BotAppearance, botAppearances, botColors } from './botLook';
import { tell } from './pageEvents';

export const appearanceToBotColor = (family: string) => botColors.get(family);

/** Returns whether the device took the look. */
export function saveBotAppearance(botId: string, appearance: BotAppearance): boolean {
  // An empty id is refused before anything is stored or told.
  if (botId === '') return false;
  if (!botAppearances.save(new Map(botAppearances.read()).set(botId, appearance))) return false;
  tell('tolva:bot-appearance', { botId });
  return true;
}
