/*
 * Chooses what is shown over the desktop element while there is no usable picture. The stop reason
 * "local" gets its own cover with ways to go on, such as the settings or connecting a desktop;
 * other states get a short text, with a spinner as long as the screen is not blocked. The buttons
 * act through the callbacks of the dialog, a page event and the side panel store.
 */
import { Ban, Monitor, WifiOff } from 'lucide-react';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { sidePanel } from '../../shell/stores/sidePanel';
import type { LiveScreenState } from './liveScreenController';
import { liveScreenStatusText } from './liveScreenStatusText';

interface CoverActions {
  onClose: () => void;
  onChoose: (() => void) | undefined;
}

function LocalCover({ onClose, onChoose }: CoverActions) {
  const { t } = useI18n();
  const openSettings = () => {
    onClose();
    emitPageEvent('tolva:open-settings', { tab: 'computers' });
  };
  const showBrowser = () => {
    onClose();
    sidePanel.openSidePanelLive();
  };
  const isOnMac = hasDesktopBridge();
  // Only the source texts are picked here; t translates them at render. With the desktop bridge
  // the button for the browser screen is left out too.
  const [title, text] = isOnMac
    ? [
        'На этом компьютере бот работает прямо на вашем экране',
        'Live Screen используется для просмотра удалённого облачного рабочего стола. Здесь смотреть отдельно ничего не нужно — всё видно на вашем Mac.',
      ]
    : [
        'Рабочий стол не подключён',
        'Live Screen показывает рабочий стол другого компьютера. Браузер бота виден и без него: откройте экран бота.',
      ];
  return (
    <div className="live-screen__cover live-screen__cover--local583" data-local-screen583="">
      <Monitor size={28} aria-hidden="true" />
      <strong>{t(title)}</strong>
      <p>{t(text)}</p>
      <div className="live-screen__buttons">
        <Button data-local-settings583="" onClick={openSettings}>
          {t('Настройки экрана')}
        </Button>
        {!isOnMac && <Button onClick={showBrowser}>{t('Открыть экран')}</Button>}
        {onChoose && <Button onClick={onChoose}>{t('Подключить рабочий стол')}</Button>}
        <Button variant="primary" data-local-close583="" onClick={onClose}>
          {t('Закрыть')}
        </Button>
      </div>
    </div>
  );
}

/** Covers the desktop while it must not be visible, and explains why. */
export function ScreenCover({ state, ...actions }: CoverActions & { state: LiveScreenState }) {
  const { t } = useI18n();
  // Tested before the phase, since a local stop is blocked as well and would get the general text.
  if (state.stopReason === 'local') return <LocalCover {...actions} />;
  const isBlocked = state.phase === 'blocked';
  const isNetwork = state.stopReason === 'offline' || state.stopReason === 'disconnect';
  // The network test comes first because an offline stop is blocked too: offline or disconnect
  // gives WifiOff, revoked gives Ban, and connecting, with no stop reason, gives Monitor.
  const Icon = isNetwork ? WifiOff : isBlocked ? Ban : Monitor;
  return (
    <div className="live-screen__cover">
      <Icon size={28} aria-hidden="true" />
      <strong>{liveScreenStatusText(state)}</strong>
      <p>
        {isBlocked
          ? t('Кадр очищен, ввод заблокирован. Агент не продолжит автоматически.')
          : t('Устанавливаем защищённое соединение с VM…')}
      </p>
      {!isBlocked && <Spinner label={t('Подключаемся')} />}
    </div>
  );
}
