import { ChatMascot } from '../../../bots/avatar/ChatMascot';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { mainThreadOf } from '../../engineState/threads/bots';
import { botStatus } from './botFacts';
import { UnreadCount } from './UnreadCount';
import './StatusFace.css';

/**
 * A bot's face with how much it has answered unseen in its main thread, to which the face leads, and
 * a dot while it works. That it waits for the user, the face says itself.
 */
export function StatusFace({ bot, size }: { bot: Bot; size: number }) {
  const { t } = useI18n();
  const status = botStatus(bot);
  return (
    <span className={status === 'waiting' ? 'status-face is-waiting' : 'status-face'}>
      <ChatMascot bot={bot} size={size} />
      <UnreadCount threadId={mainThreadOf(bot)} />
      {status === 'waiting' && <span className="visually-hidden">{t('Ждёт вас')}</span>}
      {status === 'working' && (
        <span className="status-face__dot" role="img" aria-label={t('Работает')} />
      )}
    </span>
  );
}
