/*
 * Ties one handoff to a component's lifetime: it is watched while mounted, and unmounting ends a
 * pending request.
 */
import { useEffect, useState } from 'react';
import type { EngineState } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import { createHandoff, type HandoffValues } from './createHandoff';

export interface SummaryHandoff extends HandoffValues {
  start: () => Promise<void>;
  cancel: () => void;
}

export function useSummaryHandoff(engine: EngineState): SummaryHandoff {
  // The initializer runs only on mount, so a different engine passed later is ignored.
  const [handoff] = useState(() => createHandoff(engine));
  useEffect(() => handoff.watch(), [handoff]);
  const { phase, error } = useStore(handoff, (state) => state);
  return { phase, error, start: handoff.start, cancel: handoff.cancel };
}
