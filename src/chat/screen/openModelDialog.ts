import type { ChatParts } from '../ChatParts';

type Parts = Pick<ChatParts, 'readiness' | 'view'>;

/**
 * Opens the dialog with the bot's model and its backup models. If the model belongs to the person
 * who shared the bot, opens the short model picker instead.
 */
export function openModelDialog({ readiness, view }: Parts): void {
  if (readiness.get().isSponsored) view.set({ modelSheet: 'overview' });
  else view.set({ isFailoverOpen: true });
}

/** Opens the short model picker for this thread. */
export const openModelSheet = ({ view }: Parts, page: 'overview' | 'model' = 'overview'): void =>
  view.set({ modelSheet: page });
