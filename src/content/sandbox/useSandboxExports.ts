import { type RefObject, useEffect } from 'react';
import type { LibraryId } from '../../engine/sandbox/libraries';
import type { SandboxSession } from './sandboxSession';
import type { SandboxFrameProps } from './types';

/** Hands the caller what it may ask of the running app, and takes it back at the end. */
export function useSandboxExports(
  session: SandboxSession,
  latest: RefObject<SandboxFrameProps>,
  libs: LibraryId[],
  isLive: boolean,
): void {
  useEffect(() => {
    const tell = (isThere: boolean) => {
      const { exportPng, snapshot, setPickMode, hydrate } = session;
      const api = { exportPng, snapshot, libs };
      const caps = [...session.view.get().caps];
      latest.current.onApi?.(isThere ? api : null);
      latest.current.onApi78?.(isThere ? { ...api, caps, setPickMode, hydrate } : null);
    };
    tell(isLive);
    return () => tell(false);
  }, [session, latest, libs, isLive]);
}
