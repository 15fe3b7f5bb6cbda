import type { EngineState } from '../../shell/engineState/types';

export interface LiveCallControlProps {
  engine: EngineState;
}

export function LiveCallControl(_props: LiveCallControlProps) {
  return null;
}
