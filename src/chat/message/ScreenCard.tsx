import { MonitorPlay } from 'lucide-react';
import type { Message } from '../../engine/records/types';
import { formatClock } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { useMobileV4 } from '../../shell/device/useMobileV4';
import { sidePanel } from '../../shell/stores/sidePanel';
import { useBotName } from './MessageHead';
import './notes.css';

export function ScreenCard({ message }: { message: Message }) {
  const { t } = useI18n();
  const botName = useBotName();
  // There it comes from below.
  const isPhone = useMobileV4();
  return (
    <button
      type="button"
      className="screen-card577"
      data-screen-card577={message.id}
      onClick={() => sidePanel.openSidePanelLive(message.id)}
    >
      <MonitorPlay aria-hidden="true" />
      <span>
        {t('{value0} показывает состояние экрана ·', { value0: message.fromName || botName })}{' '}
        {formatClock(message.at)}
      </span>
      <strong>{t(isPhone ? 'Открыть экран' : 'Открыть экран справа →')}</strong>
    </button>
  );
}
