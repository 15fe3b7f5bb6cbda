import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { botsForAgents } from '../../engine/migration/teamGraph';
import { migrationToPackage } from '../converters/migrationToPackage';
import { getCards } from '../hub/cardSwitches';
import type { CreatedBot, ReviewDocument } from '../service/types';

/**
 * Builds a package with the profiles and skills of the bots. Their memory and schedules are
 * imported afterwards.
 */
function buildPackage(document: ReviewDocument, agents: ReviewDocument['agents']) {
  const withoutRoutines = {
    ...document,
    agents: agents.map((agent) => ({ ...agent, routines: [] })),
  };
  const cards = new Set(getCards(agents).map(({ id }) => id));
  const team = migrationToPackage(withoutRoutines as unknown as MigrationDocument, cards).document;
  for (const [at, { source_agent_id }] of agents.entries()) {
    const member = team.package.agents[at];
    // If the response to this request is lost, the engine recognizes the bot by these ids in the
    // next attempt.
    if (member) member.moved_from = { migration_id: document.migration_id, source_agent_id };
  }
  return team;
}

/** Creates the bots that do not exist yet. Returns them by the id of their agent. */
export async function createMissingBots(
  document: ReviewDocument,
  existing: ReadonlyMap<string, CreatedBot>,
  importTeam: (team: object) => Promise<{ bots: CreatedBot[] }>,
): Promise<ReadonlyMap<string, CreatedBot>> {
  const missing = document.agents.filter(({ source_agent_id }) => !existing.has(source_agent_id));
  if (missing.length === 0) return new Map();
  const { bots } = await importTeam(buildPackage(document, missing));
  return botsForAgents(missing, bots);
}
