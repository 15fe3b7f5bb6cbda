// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { makeBot } from '../../shell/engineState/testEngine';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { leasesCheck } from '../leasesCheck';
import { storedShare } from '../sharedBots';
import { followLeases } from './followLeases';

let answer: () => Promise<Response>;
const asked = vi.fn();

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  asked.mockReset();
  vi.stubGlobal('fetch', () => {
    asked();
    return answer();
  });
});
afterEach(() => {
  vi.useRealTimers();
  // The check state is shared between tests. A leftover "ok" would keep the next test from seeing
  // "pending".
  leasesCheck.set({ state: 'unknown' });
});

/**
 * Builds a new Response for each request, because a body can be read only once.
 */
const leases =
  (...items: object[]) =>
  async () =>
    new Response(JSON.stringify({ items }));
/**
 * Also lets promises settle, so `pass()` without a time is enough to receive an answer that is
 * ready.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

it('keeps what is lent fresh, and asks nothing more of whoever has nothing', async () => {
  const bot = makeBot('a', { shared: normalizeLease({ grant_id: 'g' }) });
  const engine = fakeEngine({ allBots: [bot], bots: [bot], busy: false });
  const refreshBots = vi.fn(async () => [bot]);
  Object.assign(engine.state, { refreshBots });
  answer = leases({ bot_id: 'a', grant_id: 'g', cap_amount: 5, cap_unit: 'usd' });
  const stop = followLeases(engine.state);
  expect(leasesCheck.get().state).toBe('pending');
  await pass();
  expect([leasesCheck.get().state, storedShare('a').capUsd]).toEqual(['ok', 5]);
  await pass(60_000);
  window.dispatchEvent(new Event('focus'));
  await pass();
  // The start, the minute and the focus make three requests. The first one skips `refreshBots`,
  // which leaves two calls.
  expect([asked.mock.calls.length, refreshBots.mock.calls.length]).toEqual([3, 2]);
  stop();
  await pass(60_000);
  expect(asked).toHaveBeenCalledTimes(3);

  // Stored shares alone would keep the polling alive, so they have to go before the run without
  // bots.
  localStorage.clear();
  answer = leases();
  const end = followLeases(fakeEngine({ allBots: [], busy: false }).state);
  // Whoever signs in again waits for nothing that was known before.
  expect(leasesCheck.get().state).toBe('ok');
  await pass(180_000);
  // Only the request at the start is added (3 + 1). The polls after 60, 120 and 180 seconds find
  // nothing shared and return early.
  expect(asked).toHaveBeenCalledTimes(4);
  end();
});

it('does not keep others waiting for an engine that gives no answer', async () => {
  const told: string[] = [];
  const tellState = () => told.push(leasesCheck.get().state);
  window.addEventListener('tolva:iux-leases-checked', tellState);
  answer = () => new Promise(() => {});
  const stop = followLeases(fakeEngine({ allBots: [], busy: false }).state);
  await pass(10_000);
  expect(told).toEqual(['pending', 'failed']);
  answer = leases();
  await pass(50_000);
  // The poll at 60 seconds (10 + 50) still counts as a first one, because nothing has answered
  // yet. So it reports "pending" again and asks even though no bots are shared.
  expect(told).toEqual(['pending', 'failed', 'pending', 'ok']);
  window.removeEventListener('tolva:iux-leases-checked', tellState);
  stop();
});
