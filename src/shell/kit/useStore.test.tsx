/*
 * Guards against a new subscription on each render: the inline selector is a new function every
 * time, yet `subscribe` may run only once while the count still updates.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { createStore } from '../../engine/store';
import { useStore } from './useStore';

it('subscribes only once, regardless of rerenders', () => {
  const store = createStore({ count: 1 });
  const subscribe = vi.spyOn(store, 'subscribe');
  const { result, rerender } = renderHook(() => useStore(store, ({ count }) => count));
  rerender();
  act(() => store.set({ count: 2 }));
  expect(result.current).toBe(2);
  expect(subscribe).toHaveBeenCalledTimes(1);
});
