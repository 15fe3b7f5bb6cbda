import { useEffect, useState } from 'react';
import { createStore, type Store } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';
import type { Size } from '../../shell/kit/zoomView';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findScreenStep } from '../panel/screenMessages';
import { type BrowserDriver, createBrowserDriver } from './browserDriver';
import { type BrowserState, initialBrowserState } from './browserState';
import { pauseWhenHidden, pollForBrowser } from './pauseWhenHidden';

export interface BrowserStream {
  /** Changes up to 30 times a second. Select only the needed fields with `useStore`. */
  state: Store<BrowserState>;
  driver: BrowserDriver | null;
  /** Reconnects to the same bot and thread. */
  restart: () => void;
}

/** The size of the page in the side panel, for views that do not measure their own stage. */
export function getPanelSize(): Size {
  const panel = document.querySelector('[data-side577]');
  const width = Math.max(240, Math.round((panel?.clientWidth ?? window.innerWidth) - 24));
  return { width, height: Math.round(width * 0.625) };
}

/**
 * The connection with which the user was in control when its view was closed. If another view
 * opens the same browser, it continues this connection, so that the user stays in control.
 */
let lastControlledViewer: { place: string; viewerId: string | null } | null = null;

/** Connects to the browser of a bot while the component is mounted. */
export function useBrowserStream(
  botId: string,
  threadId: string,
  isEnabled: boolean,
): BrowserStream {
  const { engine } = useWorkspace();
  const [state] = useState(() => createStore(initialBrowserState));
  const [driver, setDriver] = useState<BrowserDriver | null>(null);
  const [restartCount, setRestartCount] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `restartCount` creates a new driver
  useEffect(() => {
    if (!isEnabled || !botId || !threadId) return;
    const threadKey = `${botId} ${threadId}`;
    const resume = lastControlledViewer?.place === threadKey ? lastControlledViewer.viewerId : null;
    lastControlledViewer = null;
    let isCurrent = true;
    const created = createBrowserDriver({
      ...{ botId, threadId, size: getPanelSize(), resume },
      onState: (next) => isCurrent && state.set(next),
    });
    setDriver(created);
    const stopPausing = pauseWhenHidden(created);
    return () => {
      const { viewerId, control } = created.state();
      if (control.owned) lastControlledViewer = { place: threadKey, viewerId };
      isCurrent = false;
      stopPausing();
      created.stop();
      setDriver(null);
      state.set(initialBrowserState);
    };
  }, [botId, threadId, isEnabled, restartCount]);

  const phase = useStore(state, (now) => now.phase);
  const isUsingScreen = useStore(
    engine,
    ({ selectedToolSteps }) => findScreenStep(selectedToolSteps) !== undefined,
  );
  // Checking a sleeping browser wakes it, so this only happens while the bot uses a screen.
  const mayOpen = phase === 'none' || (phase === 'asleep' && isUsingScreen);
  useEffect(() => {
    if (driver && mayOpen) return pollForBrowser(driver, isUsingScreen);
  }, [driver, mayOpen, isUsingScreen]);

  return { state, driver, restart: () => setRestartCount((count) => count + 1) };
}
