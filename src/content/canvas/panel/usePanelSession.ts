/*
 * Keeps one panel session for as long as the same artifact id is shown, and lets it read the
 * newest context through a ref.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { PanelContext } from './panelContext';
import { createPanelSession, type PanelSession } from './panelSession';

/** Returns the session of the shown version. Another version gets a new session. */
export function usePanelSession(context: PanelContext): PanelSession {
  const latest = useRef(context);
  useLayoutEffect(() => {
    latest.current = context;
  });
  const { id } = context.artifact;
  const create = () => ({ id, session: createPanelSession(() => latest.current) });
  const [current, setCurrent] = useState(create);
  // Setting state during render makes React render again at once, before children see the old
  // session.
  if (current.id !== id) setCurrent(create());
  const { session } = current;
  useEffect(() => session.listen(), [session]);
  return session;
}
