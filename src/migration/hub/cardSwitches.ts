import type { ReviewAgent, ReviewDocument } from '../service/types';

/** Whether each memory card is included, by card id. Missing cards are not included. */
export type CardSwitches = Readonly<Record<string, boolean>>;

type Agents = readonly Pick<ReviewAgent, 'passport'>[];

export const getCards = (agents: Agents) => agents.flatMap(({ passport }) => passport.cards);

/**
 * Starts with the switches of the export. Choices that the user has already made take precedence.
 */
export const getCardSwitches = (
  { agents }: Pick<ReviewDocument, 'agents'>,
  chosen: CardSwitches = {},
): CardSwitches => ({
  ...Object.fromEntries(getCards(agents).map(({ id, enabled }) => [id, enabled])),
  ...chosen,
});

export const getDisabledCardIds = (agents: Agents, on: CardSwitches): Set<string> =>
  new Set(
    getCards(agents)
      .map(({ id }) => id)
      .filter((id) => !on[id]),
  );
