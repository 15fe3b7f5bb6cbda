/**
 * Keeps one state object in a closure: `set` merges a patch into a new object and calls the
 * listeners synchronously, while `get` returns the same object until a field changes.
 */
export interface Store<T extends object> {
  get(): T;
  /** Merges the changed fields. Listeners are called only if a value is really different. */
  set(change: Partial<T> | ((state: T) => Partial<T>)): void;
  subscribe(listener: () => void): () => void;
}

export function createStore<T extends object>(initial: T): Store<T> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(change) {
      const patch = typeof change === 'function' ? change(state) : change;
      const differs = (Object.keys(patch) as (keyof T)[]).some(
        (key) => !Object.is(patch[key], state[key]),
      );
      if (!differs) return;
      state = { ...state, ...patch };
      // Loops over a copy, so a listener that subscribes or unsubscribes meanwhile does not change
      // this round.
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
