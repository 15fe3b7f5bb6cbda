import { useMemo } from 'react';
import { isLoopbackHost } from '../../engine/client/loopback';
import { getRemoteAccess } from '../../engine/endpoints/remoteAccess';
import { useQuery } from '../../shell/kit/useQuery';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { engineCompanion } from './engineCompanion';

/** Only at its own computer the engine opens the ways to it, and for the owner alone. */
export function useEngineCompanion(isDesktopApp: boolean) {
  const { engine } = useWorkspace();
  const isNear = isLoopbackHost() && !isDesktopApp;
  const isOwner = useStore(engine, ({ session }) => session?.kind === 'loopback');
  // Of somebody who has signed in there, the engine knows whether it is the owner.
  const { answer } = useQuery(`${isNear} ${isOwner}`, async () =>
    isNear && !isOwner ? getRemoteAccess(engine.api) : null,
  );
  const isOffered = isNear && (isOwner || answer !== null);
  return useMemo(() => (isOffered ? engineCompanion(engine.api) : undefined), [engine, isOffered]);
}
