import { Suspense } from 'react';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import { Notice } from './Notice';

const ComputerSetup = lazyNamed(() => import('./ComputerSetup'), 'ComputerSetup');

/** What the link of this page asks to confirm. */
export type PairIntent = { kind: 'qr'; token: string } | { kind: 'code'; code: string };

interface SignInProps {
  /** The landing page of the public web app, in place of the code field. */
  isLanding: boolean;
  initialCode: string | null;
  intent: PairIntent | null;
  startWithCodeEntry: boolean;
  isManualCode: boolean;
  /** Back to the landing page; only where there is one. */
  onBack?: () => void;
}

export function SignIn({
  isLanding,
  initialCode,
  intent,
  startWithCodeEntry,
  isManualCode,
  onBack,
}: SignInProps) {
  const { engine, theme } = useWorkspace();
  const unreachable = useStore(engine, (state) => state.unreachable);
  return (
    <div className="sign-in" data-theme={theme.resolved}>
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
            emailSignInR12: onBack,
            onBack,
          }}
        />
      )}
      <Suspense fallback={null}>
        <ComputerSetup />
      </Suspense>
      <Notice />
      {intent?.kind === 'qr' && <Screen name="PairIntentPendingNote" props={{ intent }} />}
    </div>
  );
}
