import { expect, it, vi } from 'vitest';
import { loadWithRetry } from './loadWithRetry';

it('asks again until a part of the page arrives', async () => {
  vi.useFakeTimers();
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('away'))
    .mockRejectedValueOnce(new Error('away'));
  load.mockResolvedValue('here');
  const loading = loadWithRetry(load);
  await vi.advanceTimersByTimeAsync(1500);
  expect(await loading).toBe('here');
  expect(load).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});
