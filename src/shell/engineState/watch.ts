import type { Store } from '../../engine/store';

/** Calls `react` after each change of one of the members. Returns a function that stops it. */
export function watch<T extends object>(
  store: Pick<Store<T>, 'get' | 'subscribe'>,
  members: (keyof T)[],
  react: (state: T, before: T) => void,
): () => void {
  let last = store.get();
  return store.subscribe(() => {
    const before = last;
    last = store.get();
    if (members.some((member) => last[member] !== before[member])) react(last, before);
  });
}

export const runCleanups = (cleanups: (() => void)[]): void => {
  for (const cleanup of cleanups) cleanup();
};
