import { Suspense } from 'react';
import type { EngineState } from '../engineState/types';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import type { Theme } from '../theme/useThemePreference';
import { Notice } from './Notice';
import type { RootParts } from './rootParts';
import { Screen } from './Screen';
import type { PairIntent } from './slotProps';

const ComputerSetup = lazyNamed(() => import('./ComputerSetup'), 'ComputerSetup');

interface SignInProps {
  root: RootParts;
  theme: Theme;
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
  root,
  theme,
  isLanding,
  initialCode,
  intent,
  startWithCodeEntry,
  isManualCode,
  onBack,
}: SignInProps) {
  const { engine }: { engine: EngineState } = root;
  const unreachable = useStore(engine, (state) => state.unreachable);
  return (
    <div className="sign-in" data-theme={theme}>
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
        <ComputerSetup root={root} />
      </Suspense>
      <Notice engine={engine} />
      {intent?.kind === 'qr' && <Screen name="PairIntentPendingNote" props={{ intent }} />}
    </div>
  );
}
