import type { AuthPhase } from '../engineState/types';

/**
 * Whether the sign-in stays: the check that follows a step of it must not make it forget what was
 * typed, nor send the code of a link again.
 */
export const holdsSignIn = (phase: AuthPhase, wasHeld: boolean): boolean =>
  phase === 'pairing' || (phase === 'loading' && wasHeld);

export type RootScreen = 'boot' | 'cabinet' | 'signIn' | 'workspace';

/** The landing page stays in sight during a check; all else makes way for the boot screen. */
export function chooseRootScreen(phase: AuthPhase, isLandingHeld: boolean): RootScreen {
  if (phase === 'loading') return isLandingHeld ? 'signIn' : 'boot';
  if (phase === 'cloud_cabinet') return 'cabinet';
  return phase === 'pairing' ? 'signIn' : 'workspace';
}
