import type { EyeState } from '../model/types';

/**
 * The shared state of an eye's animations. They read it in every frame, so a change does not
 * restart them.
 */
export interface EyeAnimation {
  state: EyeState;
  /** True while the eye is not visible. */
  isPaused: boolean;
  /**
   * Calls back when a stopped animation may have to continue. Returns a function that
   * unsubscribes.
   */
  onWake(callback: () => void): () => void;
  wake(): void;
}

export function createEyeAnimation(state: EyeState): EyeAnimation {
  const callbacks = new Set<() => void>();
  return {
    state,
    isPaused: true,
    onWake(callback) {
      callbacks.add(callback);
      return () => callbacks.delete(callback);
    },
    wake() {
      for (const callback of callbacks) callback();
    },
  };
}
