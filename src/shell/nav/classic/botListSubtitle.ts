import { activityLabel } from '../../../chat/activity/toolText';
import { getErrorWords } from '../../../engine/records/errorWords';
import type { Bot } from '../../../engine/records/types';
import { cutText } from '../../../engine/shortenText';
import { isAuthErrorLine, isQuotaErrorLine, replaceAttachmentTags } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { isBotBusy } from '../../engineState/threads/bots';

/**
 * Describes what a bot or thread is doing. Returns null if the engine only sends a state such as
 * "working".
 */
export const formatActivity = (activity: string | null | undefined): string | null =>
  activity && !/^[a-z]+([._-][a-z]+)*$/.test(activity) ? activityLabel(activity) : null;

/** The second line of a bot's row. */
export function botListSubtitle(bot: Bot): string {
  if (isBotBusy(bot)) return formatActivity(bot.activity) ?? translate('Работаю над ответом…');
  const message = bot.messages.findLast(
    ({ kind, text }) => kind !== 'activity' && text.trim() !== '',
  );
  if (!message) return bot.description || translate('Открыть основной диалог');
  const errorWords = getErrorWords(message);
  if (isAuthErrorLine(errorWords)) {
    return translate('Модель не подключена · откройте настройки ИИ');
  }
  if (isQuotaErrorLine(errorWords)) return translate('quota88p1.inline');
  // A row shows only one line, and an answer can be very long.
  return replaceAttachmentTags(cutText(message.text, 2000)).replace(/\s+/g, ' ').trim();
}
