import { type RefObject, useEffect, useRef, useState } from 'react';
import { type BrowserDriver, createBrowserDriver } from './driver';
import { type BrowserState, initialBrowserState, type Size } from './types';

export interface BrowserStream {
  state: BrowserState;
  client: RefObject<BrowserDriver | null>;
  /** Begins anew with the same bot and thread. */
  restart: () => void;
}

/** As wide as the panel will show the page, before anything can be measured. */
function firstSize(): Size {
  const panel = document.querySelector('[data-side577]');
  const width = Math.max(240, Math.round((panel?.clientWidth ?? window.innerWidth) - 24));
  return { width, height: Math.round(width * 0.625) };
}

/** Watches the browser of a bot for as long as the component lives. */
export function useBrowserStream(
  botId: string,
  threadId: string,
  isEnabled: boolean,
): BrowserStream {
  const [state, setState] = useState(initialBrowserState);
  const [round, setRound] = useState(0);
  const client = useRef<BrowserDriver | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round takes a new driver
  useEffect(() => {
    if (!isEnabled || !botId || !threadId) {
      setState(initialBrowserState);
      return;
    }
    const driver = createBrowserDriver({ botId, threadId, size: firstSize(), onState: setState });
    client.current = driver;
    return () => {
      driver.stop();
      if (client.current === driver) client.current = null;
    };
  }, [botId, threadId, isEnabled, round]);

  return { state, client, restart: () => setRound((count) => count + 1) };
}
