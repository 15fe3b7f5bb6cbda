import type { EyeState } from '../model/types';

/**
 * The state that all animations of an eye share. The animations read it in every frame, so
 * changing it does not restart them.
 */
export interface EyeAnimation {
  state: EyeState;
  /** True while the eye is not visible. */
  isPaused: boolean;
  /**
   * Registers a function that is called when the eye becomes visible or its state changes, so
   * that a stopped animation can continue. Returns a function that unsubscribes.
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
