/*
 * Stores one bot's appearance in the map kept on this device and announces it to the page only
 * after the save has succeeded.
 */
import { type BotAppearance, botAppearances, botColors } from './botAppearance';
import { emitPageEvent } from './pageEvents';

export const appearanceToBotColor = (family: string) => botColors.get(family);

/** Returns false if the device could not store the appearance. */
export function saveBotAppearance(botId: string, appearance: BotAppearance): boolean {
  if (botId === '') return false;
  // Works on a copy, so a refused save leaves the map that was read unchanged.
  if (!botAppearances.save(new Map(botAppearances.read()).set(botId, appearance))) return false;
  emitPageEvent('tolva:bot-appearance', { botId });
  return true;
}
