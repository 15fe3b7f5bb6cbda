import type { ChatParts } from '../ChatParts';

type Parts = Pick<ChatParts, 'readiness' | 'view'>;

/** The bot's model and its backups, or the short sheet for a bot that runs on a sponsor's. */
export function openModelDialog({ readiness, view }: Parts): void {
  if (readiness.get().isSponsored) view.set({ modelSheet: 'overview' });
  else view.set({ isFailoverOpen: true });
}

/** The short choice of the model for this thread. */
export const openModelSheet = ({ view }: Parts, page: 'overview' | 'model' = 'overview'): void =>
  view.set({ modelSheet: page });
