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

/** Returns the events of one bot in one thread, the newest first, without duplicates. */
export function filterActivityEvents(
  events: ActivityEvent[],
  botId: string | undefined,
  botName: string | undefined,
  threadId: string | undefined,
  /** Includes events without a thread id. They belong to the bot's main thread. */
  allThreads?: boolean,
): ActivityEvent[] {
  if (!botId || !threadId) return [];
  const eventsById = new Map<string, ActivityEvent>();
  for (const event of events) {
    const isOfBot = event.botId ? event.botId === botId : botName && event.botName === botName;
    const isOfThread = event.threadId ? event.threadId === threadId : allThreads === true;
    if (isOfBot && isOfThread && !eventsById.has(event.id)) eventsById.set(event.id, event);
  }
  return [...eventsById.values()].sort((one, other) => other.at - one.at);
}

const startOfDay = (at: number) => new Date(at).setHours(0, 0, 0, 0);

/** Groups the events by day. The rows must already be sorted by time. */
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
    const daysAgo = Math.round((startOfDay(now) - startOfDay(row.at)) / 86_400_000);
    const label = daysAgo === 0 ? 'today' : daysAgo === 1 ? 'yesterday' : 'date';
    groups.push({ day: { key, label, date: row.at }, rows: [row] });
  }
  return groups;
}
