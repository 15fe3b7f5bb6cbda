import { useEffect, useState } from 'react';
import { countUnsent } from '../../composer/outbox/useOutbox';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** How many messages wait on this device, and would go on waiting without a session. */
export function useUnsentCount(): number {
  const { engine } = useWorkspace();
  const [unsent, setUnsent] = useState(0);
  useEffect(() => {
    void countUnsent().then((count) => setUnsent(count + engine.get().localQueue.length));
  }, [engine]);
  return unsent;
}
