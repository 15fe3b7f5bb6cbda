import { emitPageEvent } from '../../engine/pageEvents';

/** Opens one of the computer views in its layer. */
export const openComputersView = (view: string, computerId?: string): void =>
  emitPageEvent('tolva:t21', { view, ...(computerId && { computerId }) });
