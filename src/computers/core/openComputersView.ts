import { emitPageEvent } from '../../engine/pageEvents';

/** Opens one of the windows about computers. */
export const openComputersView = (view: string, computerId?: string): void =>
  emitPageEvent('tolva:t21', { view, ...(computerId && { computerId }) });
