import { useEffect, useState } from 'react';
import { createStore, type Store } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';
import type { Size } from '../../shell/kit/zoomView';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { stepOnScreen } from '../panel/screenMessages';
import { type BrowserDriver, createBrowserDriver } from './driver';
import { followPage, lookAgain } from './followPage';
import { type BrowserState, initialBrowserState } from './types';

export interface BrowserStream {
  /** Pictures come thirty times a second: read it with `useStore`, and only what you need. */
  state: Store<BrowserState>;
  driver: BrowserDriver | null;
  /** Begins anew with the same bot and thread. */
  restart: () => void;
}

/** As wide as the panel shows the page, for views that do not measure their own place. */
export function panelSize(): Size {
  const panel = document.querySelector('[data-side577]');
  const width = Math.max(240, Math.round((panel?.clientWidth ?? window.innerWidth) - 24));
  return { width, height: Math.round(width * 0.625) };
}

/**
 * Who steers the browser in one tab of the panel and opens another goes on steering there: its
 * driver takes this viewer over.
 */
let lastInControl: { place: string; viewerId: string | null } | null = null;

/** Watches the browser of a bot for as long as the component lives. */
export function useBrowserStream(
  botId: string,
  threadId: string,
  isEnabled: boolean,
): BrowserStream {
  const { engine } = useWorkspace();
  const [state] = useState(() => createStore(initialBrowserState));
  const [driver, setDriver] = useState<BrowserDriver | null>(null);
  const [round, setRound] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round takes a new driver
  useEffect(() => {
    if (!isEnabled || !botId || !threadId) return;
    const place = `${botId} ${threadId}`;
    const resume = lastInControl?.place === place ? lastInControl.viewerId : null;
    lastInControl = null;
    let isCurrent = true;
    const created = createBrowserDriver({
      ...{ botId, threadId, size: panelSize(), resume },
      onState: (next) => isCurrent && state.set(next),
    });
    setDriver(created);
    const leavePage = followPage(created);
    return () => {
      const { viewerId, control } = created.state();
      if (control.owned) lastInControl = { place, viewerId };
      isCurrent = false;
      leavePage();
      created.stop();
      setDriver(null);
      state.set(initialBrowserState);
    };
  }, [botId, threadId, isEnabled, round]);

  const phase = useStore(state, (now) => now.phase);
  const isAtWork = useStore(
    engine,
    ({ selectedToolSteps }) => stepOnScreen(selectedToolSteps) !== undefined,
  );
  // Whoever looks wakes a browser that sleeps: only the bot's own work is a reason for that.
  const mayAppear = phase === 'none' || (phase === 'asleep' && isAtWork);
  useEffect(() => {
    if (driver && mayAppear) return lookAgain(driver, isAtWork);
  }, [driver, mayAppear, isAtWork]);

  return { state, driver, restart: () => setRound((count) => count + 1) };
}
