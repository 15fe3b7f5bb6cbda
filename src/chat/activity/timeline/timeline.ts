import type { Bot } from '../../../engine/records/types';
import type { ActivityEvent } from './activityEvents';

export interface ActivityDayGroup {
  day: { key: string; label: 'today' | 'yesterday' | 'date'; date: number };
  rows: ActivityEvent[];
}

export const isMainThreadOf = (
  bot: Pick<Bot, 'mainThreadId' | 'threadId'> | null | undefined,
  threadId: string | null | undefined,
): boolean => Boolean(bot && threadId) && threadId === (bot?.mainThreadId ?? bot?.threadId);

/** The events of one bot in one thread, newest first. */
export function filterActivityEvents(
  events: ActivityEvent[],
  botId: string | undefined,
  botName: string | undefined,
  threadId: string | undefined,
  /** Also those of which no thread is known: they belong to the bot's main thread. */
  allThreads?: boolean,
): ActivityEvent[] {
  if (!botId || !threadId) return [];
  const kept = new Map<string, ActivityEvent>();
  for (const event of events) {
    const isOfBot = event.botId ? event.botId === botId : botName && event.botName === botName;
    const isOfThread = event.threadId ? event.threadId === threadId : allThreads === true;
    if (isOfBot && isOfThread && !kept.has(event.id)) kept.set(event.id, event);
  }
  return [...kept.values()].sort((one, other) => other.at - one.at);
}

const midnight = (at: number) => new Date(at).setHours(0, 0, 0, 0);

/** Rows come sorted, so that those of one day are neighbours. */
export function groupByDay(rows: ActivityEvent[], now = Date.now()): ActivityDayGroup[] {
  const groups: ActivityDayGroup[] = [];
  for (const row of rows) {
    const date = new Date(row.at);
    const key = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-');
    const last = groups.at(-1);
    if (last?.day.key === key) {
      last.rows.push(row);
      continue;
    }
    const daysAgo = Math.round((midnight(now) - midnight(row.at)) / 86_400_000);
    const label = daysAgo === 0 ? 'today' : daysAgo === 1 ? 'yesterday' : 'date';
    groups.push({ day: { key, label, date: row.at }, rows: [row] });
  }
  return groups;
}
