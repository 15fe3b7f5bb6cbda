import type { Message } from '../../engine/records/types';
import { isClosedCard } from './cardRules';
import { isLiveCard } from './isLiveCard';
import { getSecretOutcome, getSignInOutcome } from './secretRules';

/** Whether the bot asks for something in this message and still waits for it. */
export const hasOpenRequest = ({ card, widget, secret, signIn }: Message): boolean =>
  Boolean(
    (card && isLiveCard(card) && !isClosedCard(card)) ||
      (widget && !widget.settled) ||
      (secret && !getSecretOutcome(secret)) ||
      (signIn && !getSignInOutcome(signIn)),
  );
