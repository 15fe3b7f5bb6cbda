import { useCallback, useSyncExternalStore } from 'react';

interface ReadableStore<T> {
  get(): T;
  subscribe(listener: () => void): () => void;
}

/**
 * Reads one value of a store and renders again only when this value changes. `select` must return
 * a primitive or an object from the store, never a new object.
 */
export function useStore<T, V>(store: ReadableStore<T>, select: (state: T) => V): V {
  // Keeps the same function between renders, because React would subscribe again for a new one.
  const subscribe = useCallback((listener: () => void) => store.subscribe(listener), [store]);
  return useSyncExternalStore(subscribe, () => select(store.get()));
}
