import type { Bot, Thread } from '../../../engine/records/types';
import { translate, uiLocale } from '../../../i18n/translate';
import { mainThreadOf } from '../../engineState/bots';
import { lastTextMessage, sideThreads } from '../sidebar/botFacts';

export const lastMessageAt = (bot: Pick<Bot, 'messages'>): number => lastTextMessage(bot)?.at ?? 0;

/** The time of day for today, else the day and the month; empty when no time is known. */
export function shortDateLabel(time: number, now = Date.now()): string {
  if (time === 0) return '';
  const date = new Date(time);
  const isToday = date.toDateString() === new Date(now).toDateString();
  return isToday
    ? date.toLocaleTimeString(uiLocale(), { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
    : date.toLocaleDateString(uiLocale(), { day: '2-digit', month: '2-digit' });
}

export interface DrawerThread extends Pick<Thread, 'threadId' | 'title'> {
  time: number;
}

/** The bot's conversations, the main one first. */
export const listDrawerThreads = (bot: Bot): DrawerThread[] => [
  { threadId: mainThreadOf(bot), title: translate('Основной чат'), time: lastMessageAt(bot) },
  ...sideThreads(bot).map(({ threadId, title, updatedAt, createdAt }) => ({
    threadId,
    title,
    time: updatedAt ?? createdAt ?? 0,
  })),
];
