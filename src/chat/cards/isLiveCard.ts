import type { MessageCard } from '../../engine/records/types';

/** A card that waits for the user, or did: it has a request and was not applied by itself. */
export const isLiveCard = (card: MessageCard): boolean =>
  Boolean(card.requestId) && !card.autoApplied;
