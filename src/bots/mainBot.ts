import type { Bot, Thread } from '../engine/records/types';
import { hasSharedBot } from '../engine/sharedBots';
import { translate } from '../i18n/translate';

/** The bot that watches over the others: the one the engine marks, else the default one. */
export function mainBotId(bots: Bot[]): string | null {
  const own = bots.filter((bot) => !bot.hidden && !hasSharedBot(bot.id));
  const main = own.find((bot) => bot.chiefOfStaff) ?? own.find((bot) => bot.isDefault);
  return main?.id ?? null;
}

const incidentTitle =
  /^\s*(?:[\u26A0\u{1F6A8}\u2757]\uFE0F?\s*)?(?:problems?\s+to\s+look\s+at|(?:team\s+)?incidents?|проблемы\s+и\s+ошибки|инциденты(?:\s+команды)?)\s*$/iu;

/** The main bot tells of failures in threads that are known by their titles. */
export const isIncidentThread = ({ title }: Pick<Thread, 'title'>): boolean =>
  incidentTitle.test(title);

export const changedAt = ({ updatedAt, createdAt }: Thread): number => updatedAt ?? createdAt;

/** The threads in which a bot tells of failures, the latest first. */
export const incidentThreads = ({ tasks }: Pick<Bot, 'tasks'>): Thread[] =>
  tasks
    .filter((thread) => !thread.archivedAt && isIncidentThread(thread))
    .sort((one, other) => changedAt(other) - changedAt(one));

/** Threads about failures have one name, however the bot called them. */
export const displayThreadTitle = (title: string): string =>
  incidentTitle.test(title) ? translate('Проблемы и ошибки') : title;
