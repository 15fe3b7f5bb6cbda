/*
 * Holds the dialog around one live screen controller and switches between the screen and the form
 * that connects a desktop. Mounting the view hands its element to the controller, which then opens
 * the connection; showing the form unmounts the view and takes the element away. Page events and
 * two timers drive the controller while the dialog is mounted, and unmounting destroys it.
 */
import { Settings2 } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { createLiveScreenGateway, type LiveScreenGateway } from '../../engine/endpoints/liveScreen';
import { isLocalDesktopHost } from '../../engine/localHost';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { openVncTransport } from '../vnc/vncTransport';
import { DesktopForm } from './DesktopForm';
import { LiveScreenView } from './LiveScreenView';
import { createLiveScreen } from './liveScreenController';

const LEASE_CHECK_INTERVAL_MS = 250;
const HEARTBEAT_INTERVAL_MS = 15_000;

/**
 * Creates the controller of a remote desktop. The screen stops when the page is hidden, closed or
 * offline.
 */
function useLiveScreen(session: string, gateway: LiveScreenGateway) {
  // The initializer runs once per mount, so a later change of session or gateway would not reach
  // this controller.
  const [screen] = useState(() =>
    createLiveScreen({
      session,
      gateway,
      openTransport: openVncTransport,
      isLocalHost: isLocalDesktopHost,
    }),
  );
  useEffect(() => {
    const listenersController = new AbortController();
    const { signal } = listenersController;
    const hide = () => screen.failClosed('hidden');
    // The event also fires when the page becomes visible again. Nothing is reopened then; the user
    // has to reconnect.
    const onVisibility = () => document.hidden && hide();
    document.addEventListener('visibilitychange', onVisibility, { signal });
    document.addEventListener('freeze', hide, { signal });
    window.addEventListener('pagehide', () => screen.failClosed('pagehide'), { signal });
    window.addEventListener('offline', () => screen.failClosed('offline'), { signal });
    const leaseTimer = setInterval(screen.tick, LEASE_CHECK_INTERVAL_MS);
    const heartbeatTimer = setInterval(screen.heartbeat, HEARTBEAT_INTERVAL_MS);
    return () => {
      listenersController.abort();
      clearInterval(leaseTimer);
      clearInterval(heartbeatTimer);
      screen.destroy();
    };
  }, [screen]);

  /** The ref of the element in which the desktop is rendered. */
  const targetRef = useCallback(
    (element: HTMLElement | null) => {
      // The target must be set before open, which returns at once without one. The callback is
      // memoized because React calls a changed ref function again, and that would reopen the
      // connection.
      screen.setTarget(element);
      if (element) void screen.open();
    },
    [screen],
  );
  return { screen, targetRef };
}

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
  // Another desktop can be chosen only while this device has no control to give back, as choosing
  // drops the connection without a release.
  const canChoose = useStore(screen, ({ phase, canHandBack }) => {
    return !canHandBack && (phase === 'watching' || phase === 'blocked') && !onCloudHost();
  });
  // If no remote desktop is connected, the message in the dialog offers to connect one. The
  // button in the header is then hidden.
  const isLocal = useStore(screen, ({ stopReason }) => stopReason === 'local');
  const close = () => {
    const { canHandBack, phase } = screen.get();
    // The release request goes out before onClose, because unmounting destroys the controller. The
    // false keeps the screen from being opened again. In the blocked phase no request is sent.
    if (canHandBack && phase !== 'blocked') void screen.handBack(false);
    onClose();
  };
  const choose = () => {
    // Ends the connection before the form replaces the view. When the form is done, the view
    // mounts again and its ref starts a new connection.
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
