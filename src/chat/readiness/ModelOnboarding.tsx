import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';

const FirstModel = lazyNamed(() => import('./FirstModel'), 'FirstModel');

export interface ModelOnboardingProps {
  onConnectAI: (() => void) | undefined;
}

/** In place of an empty conversation that no model could answer. */
export function ModelOnboarding({ onConnectAI }: ModelOnboardingProps) {
  return (
    <Suspense fallback={null}>
      <FirstModel onConnectAI={onConnectAI} />
    </Suspense>
  );
}
