/*
 * Uses fake timers to check when a lasting condition is reported and when the count starts over.
 */
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useLasting } from './useLasting';

beforeEach(() => void vi.useFakeTimers());

it('counts only the time in which the page could have heard of the end', () => {
  const { result, rerender } = renderHook(({ holds }) => useLasting(holds, 600), {
    initialProps: { holds: true },
  });
  // All that a page gets that stood still for a long time.
  act(() => void vi.advanceTimersToNextTimer());
  // However long the standstill was, one event adds only one step of 100 ms out of 600.
  expect(result.current).toBe(false);
  act(() => void vi.advanceTimersByTime(600));
  expect(result.current).toBe(true);

  rerender({ holds: false });
  expect(result.current).toBe(false);
  rerender({ holds: true });
  // Time from before the interruption is not carried over; 500 ms alone stay below 600.
  act(() => void vi.advanceTimersByTime(500));
  expect(result.current).toBe(false);
});
