import { useEffect, useState } from 'react';
import { countUnsentMessages } from '../../composer/outbox/useOutbox';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** The number of messages on this device that cannot be sent without a session. */
export function useUnsentCount(): number {
  const { engine } = useWorkspace();
  const [unsent, setUnsent] = useState(0);
  useEffect(() => {
    void countUnsentMessages().then((count) => setUnsent(count + engine.get().localQueue.length));
  }, [engine]);
  return unsent;
}
