import { tell } from '../../engine/pageEvents';

/** Opens one of the windows about computers. */
export const openComputersView = (view: string, computerId?: string): void =>
  tell('tolva:t21', { view, ...(computerId && { computerId }) });
