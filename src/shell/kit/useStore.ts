import { useCallback, useSyncExternalStore } from 'react';

interface Readable<T> {
  get(): T;
  subscribe(listener: () => void): () => void;
}

/**
 * Reads one value of a store and draws again only when that value changes. `select` returns a
 * plain value or an object that the store holds, never a new one.
 */
export function useStore<T, V>(store: Readable<T>, select: (state: T) => V): V {
  // React subscribes anew whenever it is given another function.
  const subscribe = useCallback((listener: () => void) => store.subscribe(listener), [store]);
  return useSyncExternalStore(subscribe, () => select(store.get()));
}
