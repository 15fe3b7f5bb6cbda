import type { EyeState } from '../model/types';

/** What the moving parts of one eye ask for at each step, so that no change restarts them. */
export interface EyeLife {
  state: EyeState;
  /** While nobody can see the eye. */
  isPaused: boolean;
  /** Calls back whenever a part at rest may have to move again. Returns the way out. */
  onWake(callback: () => void): () => void;
  wake(): void;
}

export function createEyeLife(state: EyeState): EyeLife {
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
