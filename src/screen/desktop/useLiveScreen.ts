import { useCallback, useEffect, useState } from 'react';
import type { LiveScreenGateway } from '../../engine/endpoints/liveScreen';
import { isLocalDesktopHost } from '../../engine/localHost';
import { openVncTransport } from '../vnc/transport';
import { createLiveScreen } from './controller';

const LOOK_EVERY = 250;
const BEAT_EVERY = 15_000;

/** A desktop that lives as long as its view. Whatever takes the page out of sight stops it. */
export function useLiveScreen(session: string, gateway: LiveScreenGateway) {
  const [screen] = useState(() =>
    createLiveScreen({
      session,
      gateway,
      openTransport: openVncTransport,
      isLocalHost: isLocalDesktopHost,
    }),
  );
  useEffect(() => {
    const end = new AbortController();
    const { signal } = end;
    const hide = () => screen.failClosed('hidden');
    const onVisibility = () => document.hidden && hide();
    document.addEventListener('visibilitychange', onVisibility, { signal });
    document.addEventListener('freeze', hide, { signal });
    window.addEventListener('pagehide', () => screen.failClosed('pagehide'), { signal });
    window.addEventListener('offline', () => screen.failClosed('offline'), { signal });
    const look = setInterval(screen.tick, LOOK_EVERY);
    const beat = setInterval(screen.heartbeat, BEAT_EVERY);
    return () => {
      end.abort();
      clearInterval(look);
      clearInterval(beat);
      screen.destroy();
    };
  }, [screen]);

  /** For the element in which the desktop is drawn. */
  const targetRef = useCallback(
    (element: HTMLElement | null) => {
      screen.setTarget(element);
      if (element) void screen.open();
    },
    [screen],
  );
  return { screen, targetRef };
}
