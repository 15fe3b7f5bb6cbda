import { getCardKey } from '../../engine/migration/buildDocument';
import type { ReviewAgent, ReviewDocument } from '../service/types';

/**
 * Whether each memory card is imported, by the key of the card. Cards that are missing here are
 * not imported.
 */
export type CardSwitches = Readonly<Record<string, boolean>>;

type Agents = readonly Pick<ReviewAgent, 'source_agent_id' | 'passport'>[];

/** Returns the cards of all agents with their keys. */
export const getCards = (agents: Agents) =>
  agents.flatMap((agent) =>
    agent.passport.cards.map((card) => ({ ...card, key: getCardKey(agent, card) })),
  );

/** Returns the switches that the export suggests, changed by what the user has already chosen. */
export const getCardSwitches = (
  { agents }: Pick<ReviewDocument, 'agents'>,
  chosen: CardSwitches = {},
): CardSwitches => ({
  ...Object.fromEntries(getCards(agents).map(({ key, enabled }) => [key, enabled])),
  ...chosen,
});

export const getDisabledCardIds = (agents: Agents, on: CardSwitches): Set<string> =>
  new Set(
    getCards(agents)
      .map(({ key }) => key)
      .filter((key) => !on[key]),
  );
