import { newMigrationAgent } from '../../src/engine/migration/buildDocument';
import {
  type MigrationAgent,
  type MigrationDocument,
  PLATFORM_LABELS,
} from '../../src/engine/migration/migrationDocument';
import { slugify } from '../../src/engine/migration/text';
import type { Workspace } from '../context';
import { findKnownBots } from './findKnownBots';
import { importAgent, readBotDefaults } from './importAgent';
import type { ChatHome } from './importChats';
import { agentKeyOf, saveImportedAgent } from './importedAgents';

/**
 * Finds the main bot of the account that a document comes from, and adds it to `bots`. It is created
 * if it is missing: an export whose chats all belong to projects has no main agent.
 */
export function* openMainBot(
  w: Workspace,
  document: MigrationDocument,
  bots: Map<MigrationAgent, string>,
): Generator<undefined, ChatHome> {
  const name = PLATFORM_LABELS[document.source.platform];
  const key = slugify(name);
  const agent =
    document.agents.find(({ source_agent_id }) => source_agent_id.endsWith('-main')) ??
    newMigrationAgent(`${key}-main`, key, name, document.created_at);
  const known = yield* findKnownBots(w, { ...document, agents: [agent] });
  const botId = known.get(agent) ?? importAgent(w, { ...agent, soul: '' }, readBotDefaults(w)).id;
  saveImportedAgent(w, agentKeyOf(document, agent, botId), botId, true);
  bots.set(agent, botId);
  return { botId, agentId: agent.source_agent_id };
}
