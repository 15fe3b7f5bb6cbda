import { type ComponentType, useSyncExternalStore } from 'react';

/**
 * Creates a hook that loads a face component on first use and returns null until it has loaded.
 * With `isPreloaded` it loads immediately, because this device uses that kind of face.
 */
export function createLazyFaceHook<Props>(
  load: () => Promise<ComponentType<Props>>,
  isPreloaded: boolean,
) {
  let face: ComponentType<Props> | null = null;
  let isLoading = false;
  const listeners = new Set<() => void>();

  async function loadOnce(): Promise<void> {
    if (face || isLoading) return;
    isLoading = true;
    try {
      face = await load();
      for (const notify of listeners) notify();
    } catch {
      // If loading failed, the next face that is rendered tries again.
    } finally {
      isLoading = false;
    }
  }
  function subscribe(notify: () => void): () => void {
    listeners.add(notify);
    void loadOnce();
    return () => listeners.delete(notify);
  }

  if (isPreloaded) void loadOnce();
  return () => useSyncExternalStore(subscribe, () => face);
}
