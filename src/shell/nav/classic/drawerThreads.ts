/*
 * Turns a bot into rows of id, title and time: the main thread under a fixed translated title,
 * then the side threads in the order getSideThreads returns them.
 */
import type { Bot, Thread } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../engineState/threads/bots';
import { getSideThreads, lastTextMessage } from '../sidebar/botFacts';

/**
 * Gives 0 when the bot has no text message.
 */
export const lastMessageAt = (bot: Pick<Bot, 'messages'>): number => lastTextMessage(bot)?.at ?? 0;

export interface DrawerThread extends Pick<Thread, 'threadId' | 'title'> {
  /**
   * For a side thread, updatedAt wins over createdAt.
   */
  time: number;
}

/** The threads of a bot, the main one first. */
export const listDrawerThreads = (bot: Bot): DrawerThread[] => [
  { threadId: getMainThreadId(bot), title: translate('Основной чат'), time: lastMessageAt(bot) },
  ...getSideThreads(bot).map(({ threadId, title, updatedAt, createdAt }) => ({
    threadId,
    title,
    time: updatedAt ?? createdAt ?? 0,
  })),
];
