import type { ReviewAgent, ReviewDocument } from '../service/types';

/** Whether the new agent keeps each memory card, by the card's id. One that is missing is off. */
export type CardSwitches = Readonly<Record<string, boolean>>;

type Agents = readonly Pick<ReviewAgent, 'passport'>[];

export const cardsOf = (agents: Agents) => agents.flatMap(({ passport }) => passport.cards);

/** What the user has chosen before holds; other cards begin as the export has them. */
export const switchesOf = (
  { agents }: Pick<ReviewDocument, 'agents'>,
  chosen: CardSwitches = {},
): CardSwitches => ({
  ...Object.fromEntries(cardsOf(agents).map(({ id, enabled }) => [id, enabled])),
  ...chosen,
});

export const switchedOff = (agents: Agents, on: CardSwitches): Set<string> =>
  new Set(
    cardsOf(agents)
      .map(({ id }) => id)
      .filter((id) => !on[id]),
  );
