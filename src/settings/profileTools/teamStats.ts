import type { Bot } from '../../engine/records/types';
import { formatDateTime } from '../../engine/storageFormat';
import { translate, uiLocale } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';

const pluralRules = new Map<string, Intl.PluralRules>();

/** Formats a number with its noun in the correct plural form. */
export function formatCount(noun: 'bots' | 'tasks' | 'threads', count: number): string {
  const locale = uiLocale();
  const rule = pluralRules.get(locale) ?? new Intl.PluralRules(locale);
  pluralRules.set(locale, rule);
  return translate(`count.${noun}.${rule.select(count)}`, { value0: count });
}

/** Returns the bot's name and the time for the line below a title. */
export function describeOrigin(
  bots: Pick<Bot, 'id' | 'name'>[],
  botId: string | undefined,
  at: number | undefined,
  fallbackName = 'Tolva',
): string {
  const name = bots.find(({ id }) => id === botId)?.name ?? fallbackName;
  return [name, formatDateTime(at)].filter(Boolean).join(' · ');
}

/**
 * Counts the threads besides the main thread. For bots with many threads the list contains only
 * the latest ones, but `threadCounts` includes all.
 */
export function countThreads(bot: Bot): number {
  const main = getMainThreadId(bot);
  const listed = bot.tasks.filter((task) => !task.archivedAt && task.threadId !== main).length;
  return Math.max(listed, (bot.threadCounts?.open ?? 0) - 1);
}

export const countAutomations = (bots: Pick<Bot, 'tasks'>[]): number =>
  bots.flatMap(({ tasks }) => tasks).filter(({ automation }) => automation).length;

/** Returns positions on a circle, starting at the top. The coordinates range from -1 to 1. */
export const getRingPositions = (count: number): { x: number; y: number }[] =>
  Array.from({ length: count }, (_, index) => {
    const angle = (2 * Math.PI * index) / count - Math.PI / 2;
    return { x: Math.cos(angle), y: Math.sin(angle) };
  });
