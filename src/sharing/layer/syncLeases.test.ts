// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { makeBot } from '../../shell/engineState/testEngine';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { leasesCheck } from '../leasesCheck';
import { getStoredShare } from '../sharedBots';
import { syncLeases } from './syncLeases';

let respond: () => Promise<Response>;
const onRequest = vi.fn();

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  onRequest.mockReset();
  vi.stubGlobal('fetch', () => {
    onRequest();
    // `respond` is looked up at each request, so a test can replace it between two polls.
    return respond();
  });
});
afterEach(() => {
  vi.useRealTimers();
  // An earlier "ok" is kept when a sync starts, so without this reset the next test would not
  // record "pending" first.
  leasesCheck.set({ state: 'unknown' });
});

const leases =
  (...items: object[]) =>
  async () =>
    new Response(JSON.stringify({ items }));
const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

it('refreshes shared bots every minute and on focus, and stops polling without any', async () => {
  const bot = makeBot('a', { shared: normalizeLease({ grant_id: 'g' }) });
  const engine = fakeEngine({ allBots: [bot], bots: [bot], busy: false });
  const refreshBots = vi.fn(async () => [bot]);
  // Replaces the method on the fake engine with a counted one, so that reloads of the bots can be
  // told apart from lease requests.
  Object.assign(engine.state, { refreshBots });
  respond = leases({ bot_id: 'a', grant_id: 'g', cap_amount: 5, cap_unit: 'usd' });
  const stop = syncLeases(engine.state);
  expect(leasesCheck.get().state).toBe('pending');
  await advanceTime();
  expect([leasesCheck.get().state, getStoredShare('a').capUsd]).toEqual(['ok', 5]);
  await advanceTime(60_000);
  window.dispatchEvent(new Event('focus'));
  await advanceTime();
  // All three triggers send a request, but the one at the start does not reload the bots, hence 3
  // and 2.
  expect([onRequest.mock.calls.length, refreshBots.mock.calls.length]).toEqual([3, 2]);
  stop();
  // A full polling interval passes, which would show a timer that is still running.
  await advanceTime(60_000);
  expect(onRequest).toHaveBeenCalledTimes(3);

  // Removes the share stored for bot "a", so that the second run begins with nothing shared.
  localStorage.clear();
  respond = leases();
  const end = syncLeases(fakeEngine({ allBots: [], busy: false }).state);
  // A second start keeps the result of the first check.
  expect(leasesCheck.get().state).toBe('ok');
  await advanceTime(180_000);
  // Three intervals pass, but only the request at the start raises the count from 3 to 4.
  expect(onRequest).toHaveBeenCalledTimes(4);
  end();
});

it('reports the lease check as failed when the engine does not respond, and retries', async () => {
  const states: string[] = [];
  const recordState = () => states.push(leasesCheck.get().state);
  window.addEventListener('tolva:iux-leases-checked', recordState);
  // The promise never settles, so only the time limit of 10 seconds can end the wait.
  respond = () => new Promise(() => {});
  const stop = syncLeases(fakeEngine({ allBots: [], busy: false }).state);
  await advanceTime(10_000);
  expect(states).toEqual(['pending', 'failed']);
  respond = leases();
  // Together with the 10 seconds before, this reaches the poll at one minute, which repeats the
  // check with the new response.
  await advanceTime(50_000);
  expect(states).toEqual(['pending', 'failed', 'pending', 'ok']);
  window.removeEventListener('tolva:iux-leases-checked', recordState);
  stop();
});
