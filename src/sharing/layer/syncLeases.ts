/*
 * Refreshes the leases at once, every minute, on window focus and whenever the engine goes from
 * busy to idle while a shared bot is listed. Each run feeds the fetched leases into the rented-bot
 * list and the stored shares, and reports the outcome of the initial load through
 * `setLeasesCheck`.
 */
import { SharingApi } from '../../engine/endpoints/sharing';
import { readSharedBots } from '../../engine/sharedBots';
import type { EngineState } from '../../shell/engineState/types';
import { saveLease } from '../guest/saveShare';
import { setLeasesCheck } from '../leasesCheck';
import { addRentedBot, hasRentedBots } from '../rentedBots';

const SYNC_INTERVAL_MS = 60_000;
const FIRST_SYNC_TIMEOUT_MS = 10_000;

/**
 * Keeps the stored data of the bots that other people share with the user up to date. Returns a
 * function that stops it.
 */
export function syncLeases(engine: EngineState): () => void {
  let hasLoaded = false;
  const hasShares = () => engine.get().allBots.some(({ shared }) => shared);

  async function refresh(): Promise<void> {
    const isFirst = !hasLoaded;
    const hasNothingToSync =
      !hasRentedBots() && !hasShares() && !Object.keys(readSharedBots()).length;
    // Until one load succeeds, `isFirst` stays true, so a hidden page or an empty list can't skip
    // the attempt.
    if (!isFirst && (document.hidden || hasNothingToSync)) return;
    if (isFirst) setLeasesCheck('pending');
    // Runs from the timer or from `catch`. The timeout doesn't cancel the request, so an answer
    // after 12 seconds still turns "failed" into "ok".
    const fail = () => !hasLoaded && setLeasesCheck('failed');
    const timer = window.setTimeout(fail, FIRST_SYNC_TIMEOUT_MS);
    try {
      // Reloads the bots, because the engine sends no event when a loan ends.
      if (!isFirst && hasShares()) await engine.refreshBots();
      for (const lease of await SharingApi.leases()) {
        addRentedBot(lease.botId ?? '');
        saveLease(lease, engine.get().allBots);
      }
      hasLoaded = true;
      setLeasesCheck('ok');
    } catch {
      fail();
    } finally {
      window.clearTimeout(timer);
    }
  }

  let wasBusy = false;
  const unsubscribe = engine.subscribe(() => {
    const { busy } = engine.get();
    if (wasBusy && !busy && hasShares()) void refresh();
    wasBusy = busy;
  });
  const timer = window.setInterval(refresh, SYNC_INTERVAL_MS);
  window.addEventListener('focus', refresh);
  void refresh();
  return () => {
    unsubscribe();
    window.clearInterval(timer);
    window.removeEventListener('focus', refresh);
  };
}
