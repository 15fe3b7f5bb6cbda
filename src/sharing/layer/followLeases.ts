/*
 * Asks for leases at the start, every minute, on window focus and when the engine stops being busy
 * while shared bots exist, and stores what comes back. Until one request succeeds, each run counts
 * as the first: it reports "pending" and runs even if the page is hidden or nothing is shared.
 */
import { SharingApi } from '../../engine/endpoints/sharing';
import { readSharedBots } from '../../engine/sharedBots';
import type { EngineState } from '../../shell/engineState/types';
import { keepLease } from '../guest/keepShare';
import { setLeasesCheck } from '../leasesCheck';
import { addRentedBot, hasRentedBots } from '../rentedBots';

const EVERY_MS = 60_000;
const FIRST_PATIENCE_MS = 10_000;

/** Keeps what others lend to this person fresh, until the returned function is called. */
export function followLeases(engine: EngineState): () => void {
  let hasAnswered = false;
  const hasShares = () => engine.get().allBots.some(({ shared }) => shared);

  async function refresh(): Promise<void> {
    const isFirst = !hasAnswered;
    const isKnownEmpty = !hasRentedBots() && !hasShares() && !Object.keys(readSharedBots()).length;
    if (!isFirst && (document.hidden || isKnownEmpty)) return;
    if (isFirst) setLeasesCheck('pending');
    // Does nothing after the first success, so a later failed poll leaves the state "ok". The
    // timer does not cancel the request: an answer after 12 seconds still turns "failed" into
    // "ok".
    const fail = () => !hasAnswered && setLeasesCheck('failed');
    const timer = window.setTimeout(fail, FIRST_PATIENCE_MS);
    try {
      // A lease that ends by its time ends without an event.
      if (!isFirst && hasShares()) await engine.refreshBots();
      for (const lease of await SharingApi.leases()) {
        addRentedBot(lease.botId ?? '');
        keepLease(lease, engine.get().allBots);
      }
      hasAnswered = true;
      setLeasesCheck('ok');
    } catch {
      fail();
    } finally {
      window.clearTimeout(timer);
    }
  }

  let wasBusy = false;
  const stopFollowing = engine.subscribe(() => {
    const { busy } = engine.get();
    // Reacts only to the change from busy to idle, not to each change of the engine state.
    if (wasBusy && !busy && hasShares()) void refresh();
    wasBusy = busy;
  });
  const timer = window.setInterval(refresh, EVERY_MS);
  window.addEventListener('focus', refresh);
  void refresh();
  return () => {
    stopFollowing();
    window.clearInterval(timer);
    window.removeEventListener('focus', refresh);
  };
}
