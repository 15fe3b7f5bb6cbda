import type { Bot } from '../../../engine/records/types';
import { uiLocale } from '../../../i18n/translate';
import { botLastActivity, botPreviewText } from '../sidebar/botFacts';

export const HOME_PINS = 3;

/** The latest activity first; equal ones keep the engine's order. */
export function sortByActivity(bots: Bot[]): Bot[] {
  const times = new Map(bots.map((bot) => [bot, botLastActivity(bot)]));
  return bots.toSorted((a, b) => (times.get(b) ?? 0) - (times.get(a) ?? 0));
}

/** The pins of somebody who has never pinned anything: the default bot and the latest others. */
export function defaultPinnedBots(bots: Bot[]): string[] {
  const main = bots.find((bot) => bot.isDefault);
  const others = sortByActivity(bots.filter((bot) => bot !== main));
  return [...(main ? [main] : []), ...others].slice(0, HOME_PINS).map((bot) => bot.id);
}

export function shownPins(bots: Bot[], stored: string[] | null): Bot[] {
  return (stored ?? defaultPinnedBots(bots))
    .flatMap((id) => bots.find((bot) => bot.id === id) ?? [])
    .slice(0, HOME_PINS);
}

/** The pin with the star: the default bot, or the first one where there is no default bot. */
export function starredPin(bots: Bot[], pinned: Bot[]): Bot | undefined {
  return bots.some((bot) => bot.isDefault) ? pinned.find((bot) => bot.isDefault) : pinned[0];
}

/** Looks through names, descriptions and last messages. */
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
