import { useEffect, useRef } from 'react';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { pollForAccess } from './pollForAccess';

/**
 * While `target` is set, checks repeatedly whether the user has access to it again. Calls
 * `onOpen` with the result of the first successful check.
 */
export function useAccessPolling<Found>(
  target: string | null,
  check: (target: string) => Promise<Found>,
  onOpen: (found: Found) => unknown,
): void {
  const { engine } = useWorkspace();
  const latestCallbacks = useRef({ look: check, onOpen });
  useEffect(() => {
    latestCallbacks.current = { look: check, onOpen };
  });
  useEffect(() => {
    if (target === null) return;
    let isActive = true;
    const stop = pollForAccess(async () => {
      const found = await latestCallbacks.current.look(target);
      if (isActive) await latestCallbacks.current.onOpen(found);
    }, engine);
    return () => {
      isActive = false;
      stop();
    };
  }, [target, engine]);
}
