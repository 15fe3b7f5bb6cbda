import { tell } from '../../engine/pageEvents';
import { hasScreen } from '../../shell/screens/table';

/** Opens one of the windows about computers. */
export const openComputersView = (view: string, computerId?: string): void =>
  tell('tolva:t21', { view, ...(computerId && { computerId }) });

/** Whether anybody hears that. */
export const hasComputersLayer = (): boolean => hasScreen('ComputersLayerRouter');
