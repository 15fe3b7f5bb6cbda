/*
 * Shows one tool step as a row with its name and outcome. The error words of the message are
 * tested first: a sign-in error replaces the row with a prompt to connect a model, and a quota
 * error leaves nothing to show. Other steps, failed ones included, get the normal row.
 */
import { Check, CircleAlert, Cog } from 'lucide-react';
import { getErrorWords } from '../../engine/records/errorWords';
import type { Message } from '../../engine/records/types';
import { isAuthErrorLine, isQuotaErrorLine } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import './notes.css';

interface ActivityMessageProps {
  message: Message;
  /**
   * The key is required even when there is no handler, so a caller has to pass undefined
   * explicitly.
   */
  onConnectAI: (() => void) | undefined;
}

/**
 * A tool step of the bot. If it reports that the AI provider has rejected the sign-in, a button
 * to connect a model is shown instead.
 */
export function ActivityMessage({ message, onConnectAI }: ActivityMessageProps) {
  const { t } = useI18n();
  // A message without an activity counts as a step that succeeded, and its empty name is replaced
  // by a general label below.
  const { name = '', failed = false } = message.activity ?? {};
  // Both variants of the row carry this id, because a jump to a message looks for its element by
  // it.
  const id = `message-${message.id}`;
  if (isAuthErrorLine(getErrorWords(message))) {
    return (
      <div id={id} className="activity-message activity-message--auth">
        <CircleAlert aria-hidden="true" />
        <div>
          <strong>{t('Модель не подключена')}</strong>
          <small>{t('Подключите провайдера или выберите готовую модель.')}</small>
        </div>
        <Button size="sm" onClick={onConnectAI}>
          {t('Подключить ИИ →')}
        </Button>
      </div>
    );
  }
  // This has to come before the normal row, which would otherwise show the quota error as a failed
  // step.
  if (isQuotaErrorLine(getErrorWords(message))) return null;
  const EndIcon = failed ? CircleAlert : Check;
  return (
    <div id={id} className={failed ? 'activity-message is-failed' : 'activity-message'}>
      <Cog aria-hidden="true" />
      <div>
        <strong>{name || t('Шаг работы')}</strong>
        <small>{failed ? t('Шаг не выполнен') : t('Действие Tolva')}</small>
      </div>
      <EndIcon role="img" aria-label={failed ? t('Ошибка') : t('Готово')} />
    </div>
  );
}
