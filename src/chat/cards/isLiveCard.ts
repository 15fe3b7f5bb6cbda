import type { MessageCard } from '../../engine/records/types';

/**
 * Returns true for a card that asks or asked the user, false for a change that was applied
 * automatically.
 */
export const isLiveCard = (card: MessageCard): boolean =>
  Boolean(card.requestId) && !card.autoApplied;
