import type { ReviewAgent, ReviewDocument } from '../service/types';

/**
 * Whether each memory card is imported, by the id of the card. Cards that are missing here are
 * not imported.
 */
export type CardSwitches = Readonly<Record<string, boolean>>;

type Agents = readonly Pick<ReviewAgent, 'passport'>[];

export const getCards = (agents: Agents) => agents.flatMap(({ passport }) => passport.cards);

/** Returns the switches that the export suggests, changed by what the user has already chosen. */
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
