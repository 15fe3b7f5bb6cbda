import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { PanelFacts } from './panelFacts';
import { createPanelSession, type PanelSession } from './panelSession';

/** The session of the shown version; another version gets a new one. */
export function usePanelSession(facts: PanelFacts): PanelSession {
  const latest = useRef(facts);
  useLayoutEffect(() => {
    latest.current = facts;
  });
  const { id } = facts.artifact;
  const create = () => ({ id, session: createPanelSession(() => latest.current) });
  const [current, setCurrent] = useState(create);
  if (current.id !== id) setCurrent(create());
  const { session } = current;
  useEffect(() => session.listen(), [session]);
  return session;
}
