import { Settings2 } from 'lucide-react';
import { useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { createLiveScreenGateway } from '../../engine/endpoints/liveScreen';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { DesktopForm } from './DesktopForm';
import { LiveScreenView } from './LiveScreenView';
import { useLiveScreen } from './useLiveScreen';

interface LiveScreenModalProps {
  sessionId: string;
  onClose: () => void;
}

/** The live screen of a remote desktop. Closing the dialog returns control to the bots. */
export function LiveScreenModal({ sessionId, onClose }: LiveScreenModalProps) {
  const { t } = useI18n();
  const [gateway] = useState(() => createLiveScreenGateway());
  const { screen, targetRef } = useLiveScreen(sessionId, gateway);
  const [isChoosing, setIsChoosing] = useState(false);
  const canChoose = useStore(screen, ({ phase, canHandBack }) => {
    return !canHandBack && (phase === 'watching' || phase === 'blocked') && !onCloudHost();
  });
  // If no remote desktop is connected, the message in the dialog offers to connect one. The
  // button in the header is then hidden.
  const isLocal = useStore(screen, ({ stopReason }) => stopReason === 'local');
  const close = () => {
    const { canHandBack, phase } = screen.get();
    if (canHandBack && phase !== 'blocked') void screen.handBack(false);
    onClose();
  };
  const choose = () => {
    screen.failClosed('closed');
    setIsChoosing(true);
  };
  return (
    <AppModal
      title={isChoosing ? t('Подключить рабочий стол') : t('Live Screen')}
      className={isChoosing ? '' : 'live-screen-modal'}
      onClose={close}
      headerAction={
        canChoose &&
        !isLocal &&
        !isChoosing && (
          <IconButton label={t('Подключить рабочий стол')} onClick={choose}>
            <Settings2 aria-hidden="true" />
          </IconButton>
        )
      }
    >
      {isChoosing ? (
        <DesktopForm onDone={() => setIsChoosing(false)} />
      ) : (
        <LiveScreenView
          screen={screen}
          targetRef={targetRef}
          onClose={close}
          onChoose={canChoose ? choose : undefined}
        />
      )}
    </AppModal>
  );
}
