import { MonitorPlay } from 'lucide-react';
import type { Message } from '../../engine/records/types';
import { formatClock } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { useChat } from '../screen/ChatParts';
import { sidePanel } from '../sidePanel';
import './notes.css';

export function ScreenCard({ message }: { message: Message }) {
  const { t } = useI18n();
  const { exits } = useChat();
  const open = () => {
    if (sidePanel) sidePanel.openSidePanelLive(message.id);
    else exits.get().onOpenLiveScreen?.();
  };
  return (
    <button
      type="button"
      className="screen-card577"
      data-screen-card577={message.id}
      disabled={!sidePanel && !exits.get().onOpenLiveScreen}
      onClick={open}
    >
      <MonitorPlay aria-hidden="true" />
      <span>
        {t('Tolva показал состояние экрана ·')} {formatClock(message.at)}
      </span>
      <strong>{t('Открыть экран справа →')}</strong>
    </button>
  );
}
