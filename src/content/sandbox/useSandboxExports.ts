import { type RefObject, useEffect } from 'react';
import type { LibraryId } from '../../engine/sandbox/libraries';
import type { SandboxSession } from './sandboxSession';
import type { SandboxFrameProps } from './sandboxTypes';

/**
 * Gives the parent component functions that control the running app, through its props `onApi`
 * and `onApi78`. Passes null when the app stops.
 */
export function useSandboxExports(
  session: SandboxSession,
  latest: RefObject<SandboxFrameProps>,
  libs: LibraryId[],
  isLive: boolean,
): void {
  useEffect(() => {
    const notifyParent = (isAvailable: boolean) => {
      const { exportPng, snapshot, setPickMode, hydrate } = session;
      const api = { exportPng, snapshot, libs };
      const caps = [...session.view.get().caps];
      latest.current.onApi?.(isAvailable ? api : null);
      latest.current.onApi78?.(isAvailable ? { ...api, caps, setPickMode, hydrate } : null);
    };
    notifyParent(isLive);
    return () => notifyParent(false);
  }, [session, latest, libs, isLive]);
}
