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
  // React subscribes again whenever it gets another function.
  const subscribe = useCallback((listener: () => void) => store.subscribe(listener), [store]);
  return useSyncExternalStore(subscribe, () => select(store.get()));
}
