import type { Bot, Thread } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { mainThreadOf } from '../../engineState/threads/bots';
import { lastTextMessage, sideThreads } from '../sidebar/botFacts';

export const lastMessageAt = (bot: Pick<Bot, 'messages'>): number => lastTextMessage(bot)?.at ?? 0;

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
