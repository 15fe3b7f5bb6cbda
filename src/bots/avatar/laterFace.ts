import { type ComponentType, useSyncExternalStore } from 'react';

/**
 * A kind of face that most devices never show. It loads with the first that is shown, or at once
 * where the device `hasChosen` it, so that it is there when the bots are. The returned hook gives its
 * component, or null until then.
 */
export function laterFace<Props>(load: () => Promise<ComponentType<Props>>, hasChosen: boolean) {
  let face: ComponentType<Props> | null = null;
  let isLoading = false;
  const waiting = new Set<() => void>();

  async function begin(): Promise<void> {
    if (face || isLoading) return;
    isLoading = true;
    try {
      face = await load();
      for (const notify of waiting) notify();
    } catch {
      // The next face that is shown asks again.
    } finally {
      isLoading = false;
    }
  }
  function subscribe(notify: () => void): () => void {
    waiting.add(notify);
    void begin();
    return () => waiting.delete(notify);
  }

  if (hasChosen) void begin();
  return () => useSyncExternalStore(subscribe, () => face);
}
