import type { AuthPhase } from '../engineState/types';

/**
 * Whether the landing page stays: once it was shown, the check that follows a sign-in must not
 * replace it by the boot screen for a moment.
 */
export const holdsLanding = (applies: boolean, phase: AuthPhase, wasHeld: boolean): boolean =>
  applies && (phase === 'pairing' || (phase === 'loading' && wasHeld));

export type RootScreen = 'boot' | 'cabinet' | 'signIn' | 'workspace';

export function chooseRootScreen(phase: AuthPhase, isLandingHeld: boolean): RootScreen {
  if (phase === 'loading') return isLandingHeld ? 'signIn' : 'boot';
  if (phase === 'cloud_cabinet') return 'cabinet';
  return phase === 'pairing' ? 'signIn' : 'workspace';
}
