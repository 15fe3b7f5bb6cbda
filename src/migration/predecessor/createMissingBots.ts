import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { botsForAgents } from '../../engine/migration/teamGraph';
import { migrationToPackage } from '../converters/toPackage';
import { cardsOf } from '../hub/cardSwitches';
import type { CreatedBot, ReviewDocument } from '../service/types';

/** Bots with their character and skills. Memory and schedules come to them afterwards. */
function packMissing(document: ReviewDocument, agents: ReviewDocument['agents']) {
  const bare = { ...document, agents: agents.map((agent) => ({ ...agent, routines: [] })) };
  const cards = new Set(cardsOf(agents).map(({ id }) => id));
  const team = migrationToPackage(bare as unknown as MigrationDocument, cards).document;
  for (const [at, { source_agent_id }] of agents.entries()) {
    const member = team.package.agents[at];
    // By this the engine knows a bot that it has made before, also when its answer was lost.
    if (member) member.moved_from = { migration_id: document.migration_id, source_agent_id };
  }
  return team;
}

/** Makes the bots that are not here yet, by the ids of their agents. */
export async function createMissingBots(
  document: ReviewDocument,
  known: ReadonlyMap<string, CreatedBot>,
  importTeam: (team: object) => Promise<{ bots: CreatedBot[] }>,
): Promise<ReadonlyMap<string, CreatedBot>> {
  const missing = document.agents.filter(({ source_agent_id }) => !known.has(source_agent_id));
  if (missing.length === 0) return new Map();
  const { bots } = await importTeam(packMissing(document, missing));
  return botsForAgents(missing, bots);
}
