import type { Bot } from '../../engine/records/types';
import { formatDateTime } from '../../engine/storageFormat';
import { translate, uiLocale } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';

const rules = new Map<string, Intl.PluralRules>();

/** A number with its noun, in the form that the language of the interface wants after it. */
export function countOf(noun: 'bots' | 'tasks' | 'threads', count: number): string {
  const locale = uiLocale();
  const rule = rules.get(locale) ?? new Intl.PluralRules(locale);
  rules.set(locale, rule);
  return translate(`count.${noun}.${rule.select(count)}`, { value0: count });
}

/** Whose it is and since when: the line below a name. */
export function describeOrigin(
  bots: Pick<Bot, 'id' | 'name'>[],
  botId: string | undefined,
  at: number | undefined,
  nobody = 'Tolva',
): string {
  const name = bots.find(({ id }) => id === botId)?.name ?? nobody;
  return [name, formatDateTime(at)].filter(Boolean).join(' · ');
}

/** The threads beside the main one. Of many, only the latest are listed here, but all are counted. */
export function countThreads(bot: Bot): number {
  const main = getMainThreadId(bot);
  const listed = bot.tasks.filter((task) => !task.archivedAt && task.threadId !== main).length;
  return Math.max(listed, (bot.threadCounts?.open ?? 0) - 1);
}

export const countAutomations = (bots: Pick<Bot, 'tasks'>[]): number =>
  bots.flatMap(({ tasks }) => tasks).filter(({ automation }) => automation).length;

/** The places around a centre, the first one at the top: -1 to 1 in both directions. */
export const placesAround = (count: number): { x: number; y: number }[] =>
  Array.from({ length: count }, (_, index) => {
    const angle = (2 * Math.PI * index) / count - Math.PI / 2;
    return { x: Math.cos(angle), y: Math.sin(angle) };
  });
