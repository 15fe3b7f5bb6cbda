import { Suspense } from 'react';
import type { PairIntent } from '../../account/pairing/pairIntent';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import { Notice } from './Notice';

const ComputerSetup = lazyNamed(() => import('./ComputerSetup'), 'ComputerSetup');

interface SignInProps {
  /** Whether the boot screen covers the sign-in during a session check. */
  isCovered: boolean;
  /** Whether to show the landing page of the public web app instead of the code field. */
  isLanding: boolean;
  initialCode: string | null;
  intent: PairIntent | null;
  startWithCodeEntry: boolean;
  isManualCode: boolean;
  /** Opens the landing page, where users sign in by e-mail. */
  onLanding?: () => void;
  /** Whether to offer a way back to the landing page, from which the user may have come. */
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
        // The notice has its own space above the sign-in form. It would otherwise cover the code
        // field.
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
