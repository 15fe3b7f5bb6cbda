/*
 * Switches between two views for visitors without a session: the onboarding choice and the code
 * entry. The choice exists only when a cloud address is configured, and a code in the link or a
 * prop can skip it. Buttons and a page event open the code entry, and going back returns to the
 * choice.
 */
import { Suspense, useEffect, useState } from 'react';
import { cloudOrigins } from '../../engine/client/addresses';
import { onPageEvent } from '../../engine/pageEvents';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { StandalonePage } from '../../shell/kit/StandalonePage';
import { CodeEntry, type CodeEntryProps } from './CodeEntry';
import './PairingScreen.css';

/**
 * Loaded on demand, so visitors who go straight to the code entry do not fetch it.
 */
const OnboardingScreen = lazyNamed(() => import('./OnboardingScreen'), 'OnboardingScreen');

interface PairingScreenProps extends Omit<CodeEntryProps, 'isManual'> {
  startWithCodeEntry?: boolean;
  /** The page was opened to enter a code by hand. */
  manualCodeR12?: boolean;
}

/** The page for browsers without a session. */
export function PairingScreen({
  startWithCodeEntry = false,
  manualCodeR12 = false,
  onBack,
  ...entry
}: PairingScreenProps) {
  // Without a cloud, a code is the only way to sign in.
  const [hasChoice] = useState(() => cloudOrigins().length > 0);
  // Read for the first render only; later prop changes do not switch the view.
  const [isEntering, setIsEntering] = useState(
    !hasChoice || entry.initialCode !== null || startWithCodeEntry,
  );
  // The value returned by onPageEvent becomes the cleanup of the effect.
  useEffect(() => onPageEvent('tolva:enter-pairing-code', () => setIsEntering(true)), []);
  // The caller's onBack wins. Without it, going back needs a choice to return to, so with no cloud
  // the handler is undefined.
  const goBack = onBack ?? (hasChoice ? () => setIsEntering(false) : undefined);
  const enterCode = () => setIsEntering(true);

  return (
    <StandalonePage className="pairing-screen">
      {isEntering ? (
        <CodeEntry {...entry} isManual={manualCodeR12} onBack={goBack} />
      ) : (
        <Suspense fallback={null}>
          <OnboardingScreen
            onOpenCloud={enterCode}
            onUseCode={enterCode}
            onConnected={entry.onConnected}
          />
        </Suspense>
      )}
    </StandalonePage>
  );
}
