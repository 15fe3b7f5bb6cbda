import { shareConnections } from '../../engine/stream/shareConnections';
import type { BrowserDriver } from './browserDriver';

/** While the bot uses a screen, its browser may open at any moment, so the interval is shorter. */
const POLL_INTERVAL_MS = { atWork: 1000, atRest: 10_000 };

/** Checks regularly whether the bot has opened its browser. */
export function pollForBrowser(driver: BrowserDriver, isUsingScreen: boolean): () => void {
  const check = () => document.hidden || driver.checkForBrowser();
  if (isUsingScreen) check();
  const timer = setInterval(
    check,
    isUsingScreen ? POLL_INTERVAL_MS.atWork : POLL_INTERVAL_MS.atRest,
  );
  return () => clearInterval(timer);
}

const watchingPhases = new Set(['connecting', 'waiting', 'live', 'reconnecting']);

/**
 * Disconnects the live picture while the page is hidden, or while too many windows are connected.
 * A window that controls the browser stays connected, because it would lose control otherwise.
 */
export function pauseWhenHidden(driver: BrowserDriver): () => void {
  let isPaused = false;
  let mayWatch = true;
  const update = () => {
    const { phase, control } = driver.state();
    const isWatching = watchingPhases.has(phase) && !control.owned;
    if (isWatching && document.hidden) {
      isPaused = true;
      driver.stop();
    } else if (isWatching && !mayWatch) {
      isPaused = true;
      driver.yieldConnection();
    } else if (isPaused && !document.hidden && mayWatch) {
      isPaused = false;
      driver.reconnect();
    }
  };
  const releaseConnection = shareConnections({
    kind: 'screen',
    isHeld: () => !isPaused && watchingPhases.has(driver.state().phase),
    settle(mayHold) {
      mayWatch = mayHold;
      update();
    },
  });
  document.addEventListener('visibilitychange', update);
  return () => {
    document.removeEventListener('visibilitychange', update);
    releaseConnection();
  };
}
