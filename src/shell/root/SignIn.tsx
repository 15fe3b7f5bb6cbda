import { Suspense } from 'react';
import type { PairIntent } from '../../account/pairing/pairIntent';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import { Notice } from './Notice';

const ComputerSetup = lazyNamed(() => import('./ComputerSetup'), 'ComputerSetup');

interface SignInProps {
  /** The boot screen lies over it while the session is checked. */
  isCovered: boolean;
  /** The landing page of the public web app, in place of the code field. */
  isLanding: boolean;
  initialCode: string | null;
  intent: PairIntent | null;
  startWithCodeEntry: boolean;
  isManualCode: boolean;
  /** To the landing page, on which people sign in by e-mail. */
  onLanding?: () => void;
  /** Whether the reader could have come from there. */
  hasWayBack: boolean;
}

export function SignIn({
  isCovered,
  isLanding,
  initialCode,
  intent,
  startWithCodeEntry,
  isManualCode,
  onLanding,
  hasWayBack,
}: SignInProps) {
  const { engine, theme } = useWorkspace();
  const unreachable = useStore(engine, (state) => state.unreachable);
  const notice = useStore(engine, (state) => state.notice);
  return (
    <div className="sign-in" data-theme={theme.resolved} inert={isCovered}>
      {notice && (
        // Above the page, not over it: there the code is typed.
        <p className="sign-in__notice" role="alert">
          {notice}
        </p>
      )}
      {isLanding ? (
        <Screen name="LandingPage" props={{ onConnected: engine.checkSession }} />
      ) : (
        <Screen
          name="PairingScreen"
          props={{
            initialCode,
            unreachable,
            onConnected: engine.checkSession,
            onRetry: engine.checkSession,
            startWithCodeEntry,
            manualCodeR12: isManualCode,
            emailSignInR12: hasWayBack ? onLanding : undefined,
            onBack: hasWayBack ? onLanding : undefined,
            onGuest: onLanding,
          }}
        />
      )}
      <Suspense fallback={null}>
        <ComputerSetup />
      </Suspense>
      {!notice && <Notice />}
      {intent?.kind === 'qr' && <Screen name="PairIntentPendingNote" props={{ intent }} />}
    </div>
  );
}
