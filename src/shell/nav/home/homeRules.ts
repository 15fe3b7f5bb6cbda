import type { Bot } from '../../../engine/records/types';
import { uiLocale } from '../../../i18n/translate';
import { botLastActivity, botPreviewText } from '../sidebar/botFacts';

export const HOME_PINS = 3;

/** Sorts bots by their latest activity. Bots with the same time keep the engine's order. */
export function sortByActivity(bots: Bot[]): Bot[] {
  const times = new Map(bots.map((bot) => [bot, botLastActivity(bot)]));
  return bots.toSorted((a, b) => (times.get(b) ?? 0) - (times.get(a) ?? 0));
}

/**
 * The pinned bots of a user who has never pinned any: the default bot and the most recently
 * active others.
 */
export function defaultPinnedBots(bots: Bot[]): string[] {
  const main = bots.find((bot) => bot.isDefault);
  const others = sortByActivity(bots.filter((bot) => bot !== main));
  return [...(main ? [main] : []), ...others].slice(0, HOME_PINS).map((bot) => bot.id);
}

export function resolvePinnedBots(bots: Bot[], stored: string[] | null): Bot[] {
  return (stored ?? defaultPinnedBots(bots))
    .flatMap((id) => bots.find((bot) => bot.id === id) ?? [])
    .slice(0, HOME_PINS);
}

/**
 * Returns the pinned bot with the star: the default bot, or the first pinned one if there is no
 * default bot.
 */
export function findStarredBot(bots: Bot[], pinned: Bot[]): Bot | undefined {
  return bots.some((bot) => bot.isDefault) ? pinned.find((bot) => bot.isDefault) : pinned[0];
}

/** Searches in names, descriptions and last messages. */
export function findBots(bots: Bot[], query: string): Bot[] {
  const locale = uiLocale();
  const wanted = query.trim().toLocaleLowerCase(locale);
  if (wanted === '') return bots;
  return bots.filter((bot) =>
    `${bot.name} ${bot.description} ${botPreviewText(bot)}`
      .toLocaleLowerCase(locale)
      .includes(wanted),
  );
}
