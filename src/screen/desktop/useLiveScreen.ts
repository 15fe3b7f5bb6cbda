/*
 * Ties the life of a screen controller to a React component. The ref callback opens the screen
 * once its element exists, timers watch and renew the lease, and the cleanup of the effect
 * destroys the controller for good.
 */
import { useCallback, useEffect, useState } from 'react';
import type { LiveScreenGateway } from '../../engine/endpoints/liveScreen';
import { isLocalDesktopHost } from '../../engine/localHost';
import { openVncTransport } from '../vnc/vncTransport';
import { createLiveScreen } from './liveScreenController';

const LEASE_CHECK_INTERVAL_MS = 250;
/**
 * A lease has to last longer than this, or it expires before its first renewal.
 */
const HEARTBEAT_INTERVAL_MS = 15_000;

/**
 * Creates the controller of a remote desktop. The screen stops when the page is hidden, closed or
 * offline.
 */
export function useLiveScreen(session: string, gateway: LiveScreenGateway) {
  // Created once per mounted component. A later change of `session` or `gateway` does not reach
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
    // Does nothing when the page becomes visible again, so the user has to reopen the screen.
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
      // The target has to be set before `open`, which returns at once without one. The callback
      // must also stay the same between renders, otherwise React would detach and attach it again
      // and so restart the connection.
      screen.setTarget(element);
      if (element) void screen.open();
    },
    [screen],
  );
  return { screen, targetRef };
}
