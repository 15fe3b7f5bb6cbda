import { ChatMascot } from '../../../bots/avatar/ChatMascot';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../engineState/threads/bots';
import { botStatus } from './botFacts';
import { UnreadCount } from './UnreadCount';
import './StatusAvatar.css';

/**
 * A bot's avatar with the number of unread answers in its main thread, and a dot while the bot is
 * running. The avatar itself shows whether the bot waits for the user.
 */
export function StatusAvatar({ bot, size }: { bot: Bot; size: number }) {
  const { t } = useI18n();
  const status = botStatus(bot);
  return (
    <span className={status === 'waiting' ? 'status-face is-waiting' : 'status-face'}>
      <ChatMascot bot={bot} size={size} />
      <UnreadCount threadId={getMainThreadId(bot)} />
      {status === 'waiting' && <span className="visually-hidden">{t('Ждёт вас')}</span>}
      {status === 'working' && (
        <span className="status-face__dot" role="img" aria-label={t('Работает')} />
      )}
    </span>
  );
}
