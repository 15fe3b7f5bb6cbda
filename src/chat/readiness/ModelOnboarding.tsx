import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';

const ConnectFirstModel = lazyNamed(() => import('./ConnectFirstModel'), 'ConnectFirstModel');

export interface ModelOnboardingProps {
  onConnectAI: (() => void) | undefined;
}

/** Replaces the greeting of an empty thread if no model is connected. */
export function ModelOnboarding({ onConnectAI }: ModelOnboardingProps) {
  return (
    <Suspense fallback={null}>
      <ConnectFirstModel onConnectAI={onConnectAI} />
    </Suspense>
  );
}
