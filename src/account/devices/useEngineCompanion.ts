import { useMemo } from 'react';
import { getRemoteAccess } from '../../engine/endpoints/remoteAccess';
import { isLoopbackHost } from '../../engine/hosts';
import { useQuery } from '../../shell/kit/useQuery';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { createEngineCompanion } from './createEngineCompanion';

/** The engine changes remote access only on its own computer and only for its owner. */
export function useEngineCompanion(isDesktopApp: boolean) {
  const { engine } = useWorkspace();
  const isEngineComputer = isLoopbackHost() && !isDesktopApp;
  const isOwner = useStore(engine, ({ session }) => session?.kind === 'loopback');
  // If the user has signed in on this computer, only the engine knows whether they are the owner.
  const { answer } = useQuery(`${isEngineComputer} ${isOwner}`, async () =>
    isEngineComputer && !isOwner ? getRemoteAccess(engine.api) : null,
  );
  const isOffered = isEngineComputer && (isOwner || answer !== null);
  return useMemo(
    () => (isOffered ? createEngineCompanion(engine.api) : undefined),
    [engine, isOffered],
  );
}
