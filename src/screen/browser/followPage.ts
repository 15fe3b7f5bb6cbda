import { shareConnections } from '../../engine/stream/shareConnections';
import type { BrowserDriver } from './driver';

/** While the bot uses a screen, its browser may appear at any moment. */
const LOOK_EVERY = { atWork: 1000, atRest: 10_000 };

/** Looks from time to time whether the bot has opened its browser. */
export function lookAgain(driver: BrowserDriver, isAtWork: boolean): () => void {
  const look = () => document.hidden || driver.lookAgain();
  if (isAtWork) look();
  const timer = setInterval(look, isAtWork ? LOOK_EVERY.atWork : LOOK_EVERY.atRest);
  return () => clearInterval(timer);
}

const watching = new Set(['connecting', 'waiting', 'live', 'reconnecting']);

/**
 * Pictures stop while nobody sees the page, and while too many windows watch at once. Who steers keeps
 * the line, and with it control.
 */
export function followPage(driver: BrowserDriver): () => void {
  let isPaused = false;
  let mayWatch = true;
  const follow = () => {
    const { phase, control } = driver.state();
    const isWatching = watching.has(phase) && !control.owned;
    if (isWatching && document.hidden) {
      isPaused = true;
      driver.stop();
    } else if (isWatching && !mayWatch) {
      isPaused = true;
      driver.giveWay();
    } else if (isPaused && !document.hidden && mayWatch) {
      isPaused = false;
      driver.reconnect();
    }
  };
  const leaveLines = shareConnections({
    kind: 'screen',
    isHeld: () => !isPaused && watching.has(driver.state().phase),
    settle(mayHold) {
      mayWatch = mayHold;
      follow();
    },
  });
  document.addEventListener('visibilitychange', follow);
  return () => {
    document.removeEventListener('visibilitychange', follow);
    leaveLines();
  };
}
