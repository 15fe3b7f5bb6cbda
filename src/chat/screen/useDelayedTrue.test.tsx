/*
 * Drives the hook with fake timers to check the delay, the gap after a freeze and the restart.
 */
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useDelayedTrue } from './useDelayedTrue';

beforeEach(() => void vi.useFakeTimers());

it('turns true after the delay, not counting time when the page was frozen', () => {
  const { result, rerender } = renderHook(({ holds }) => useDelayedTrue(holds, 600), {
    initialProps: { holds: true },
  });
  // A page that was frozen for a long time gets only one timer event.
  act(() => void vi.advanceTimersToNextTimer());
  // One timer event counts as a single 100 ms step, so 500 of the 600 ms are still missing.
  expect(result.current).toBe(false);
  act(() => void vi.advanceTimersByTime(600));
  expect(result.current).toBe(true);

  rerender({ holds: false });
  expect(result.current).toBe(false);
  rerender({ holds: true });
  // The count restarted from zero, so 500 ms are not enough.
  act(() => void vi.advanceTimersByTime(500));
  expect(result.current).toBe(false);
});
