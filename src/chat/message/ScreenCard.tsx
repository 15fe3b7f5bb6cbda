import { MonitorPlay } from 'lucide-react';
import type { Message } from '../../engine/records/types';
import { formatClock } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { neighbours } from '../../shell/screens/neighbours';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './notes.css';

export function ScreenCard({ message }: { message: Message }) {
  const { t } = useI18n();
  const { ways } = useWorkspace();
  const open = () => {
    if (neighbours.sidePanel) neighbours.sidePanel.openSidePanelLive(message.id);
    else ways.onShowScreen?.();
  };
  return (
    <button
      type="button"
      className="screen-card577"
      data-screen-card577={message.id}
      disabled={!neighbours.sidePanel && !ways.onShowScreen}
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
