/*
 * Shows a screen message as one large button that opens the live view in the side panel for that
 * message's id.
 */
import { MonitorPlay } from 'lucide-react';
import type { Message } from '../../engine/records/types';
import { formatTimeOfDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { sidePanel } from '../../shell/stores/sidePanel';
import './notes.css';

export function ScreenCard({ message }: { message: Message }) {
  const { t } = useI18n();
  // The element id has the same form as in MessageBlock, "message-" plus the message id, so both
  // kinds of row can be found alike.
  return (
    <button
      id={`message-${message.id}`}
      type="button"
      className="screen-card577"
      data-screen-card577={message.id}
      onClick={() => sidePanel.openSidePanelLive(message.id)}
    >
      <MonitorPlay aria-hidden="true" />
      <span>
        {t('Tolva показывает состояние экрана ·')} {formatTimeOfDay(message.at)}
      </span>
      <strong>{t('Открыть экран справа →')}</strong>
    </button>
  );
}
