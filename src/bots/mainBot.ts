import type { Bot, Thread } from '../engine/records/types';
import { hasSharedBot } from '../engine/sharedBots';
import { translate } from '../i18n/translate';

/**
 * Returns the bot that supervises the others: the chief of staff, or the default bot if there is
 * none.
 */
export function mainBotId(bots: Bot[]): string | null {
  const ownBots = bots.filter((bot) => !bot.hidden && !hasSharedBot(bot.id));
  const main = ownBots.find((bot) => bot.chiefOfStaff) ?? ownBots.find((bot) => bot.isDefault);
  return main?.id ?? null;
}

const incidentTitle =
  /^\s*(?:[\u26A0\u{1F6A8}\u2757]\uFE0F?\s*)?(?:problems?\s+to\s+look\s+at|(?:team\s+)?incidents?|проблемы\s+и\s+ошибки|инциденты(?:\s+команды)?)\s*$/iu;

/**
 * Returns true for a thread in which the main bot reports failures. These threads are recognised
 * by their titles.
 */
export const isIncidentThread = ({ title }: Pick<Thread, 'title'>): boolean =>
  incidentTitle.test(title);

export const getUpdatedAt = ({ updatedAt, createdAt }: Thread): number => updatedAt ?? createdAt;

/** Returns the threads in which the bot reports failures, newest first. */
export const incidentThreads = ({ tasks }: Pick<Bot, 'tasks'>): Thread[] =>
  tasks
    .filter((thread) => !thread.archivedAt && isIncidentThread(thread))
    .sort((one, other) => getUpdatedAt(other) - getUpdatedAt(one));

/**
 * Returns the title to display. All failure threads get the same title, because bots name them
 * differently.
 */
export const displayThreadTitle = (title: string): string =>
  incidentTitle.test(title) ? translate('Проблемы и ошибки') : title;
