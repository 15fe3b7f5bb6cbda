/*
 * Checks that failed loads are repeated after growing pauses, with fake timers instead of real
 * waiting.
 */
import { expect, it, vi } from 'vitest';
import { loadWithRetry } from './loadWithRetry';

it('retries a failed load until it succeeds', async () => {
  vi.useFakeTimers();
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('away'))
    .mockRejectedValueOnce(new Error('away'));
  load.mockResolvedValue('here');
  const loading = loadWithRetry(load);
  // The pauses are 500 and 1000 ms, so the third attempt starts at 1500.
  await vi.advanceTimersByTimeAsync(1500);
  expect(await loading).toBe('here');
  expect(load).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});
