import type {
  MigrationAgent,
  MigrationDocument,
} from '../../../src/engine/migration/migrationDocument';
import type { Workspace } from '../../context';
import { findImportedBot } from '../importedAgents';
import { disableKnownCards } from '../importedCards';
import { findMovedBot } from './movedBots';
import { sourceAgentKey } from './sourceBots';
import type { SourceFolder } from './sourceFolder';

/**
 * Disables the memories that the bots have received in an earlier move. If an earlier version has
 * moved a bot, those that its notes lack may be new in Kova or deleted here, so the user has to
 * choose.
 */
export function* disableMovedMemory(
  w: Workspace,
  source: SourceFolder,
  document: MigrationDocument,
): Generator<undefined, MigrationDocument> {
  const bots = new Map<MigrationAgent, string>();
  for (const agent of document.agents) {
    const botId = findImportedBot(w, sourceAgentKey(source, agent.source_agent_id));
    if (botId) bots.set(agent, botId);
  }
  const compared = yield* disableKnownCards(w, document, bots);
  for (const [index, agent] of document.agents.entries()) {
    const moved = findMovedBot(w, bots.get(agent) ?? '');
    if (!moved || moved.lastMove) continue;
    for (const card of compared.agents[index]?.passport.cards ?? []) card.enabled = false;
  }
  return compared;
}
