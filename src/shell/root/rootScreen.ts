import type { AuthPhase } from '../engineState/types';

/**
 * Whether the sign-in stays mounted. The session check after one of its steps must not clear what
 * the user has typed, or send the code of a link again.
 */
export const keepsSignInOpen = (phase: AuthPhase, wasOpen: boolean): boolean =>
  phase === 'pairing' || (phase === 'loading' && wasOpen);

export type RootScreen = 'boot' | 'cabinet' | 'signIn' | 'workspace';

/**
 * The landing page stays visible during a session check. All other screens are replaced by the
 * boot screen.
 */
export function chooseRootScreen(phase: AuthPhase, isLandingOpen: boolean): RootScreen {
  if (phase === 'loading') return isLandingOpen ? 'signIn' : 'boot';
  if (phase === 'cloud_cabinet') return 'cabinet';
  return phase === 'pairing' ? 'signIn' : 'workspace';
}
