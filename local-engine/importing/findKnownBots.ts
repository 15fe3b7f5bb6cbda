import type {
  MigrationAgent,
  MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import { hashOf, isGeneratedId } from '../base/ids';
import type { Workspace } from '../context';
import { namesAccount } from './importedAgents';
import { listCardVersions } from './importedCards';
import { readInstructions } from './importInstructions';

interface KnownAgent {
  owner: string;
  agentId: string;
  name: string;
  botId: string;
  isIncomplete: number;
  instructions: string | null;
}

/** The main agent of a chat archive has all chats that belong to no project. */
const mainAgent = /-main$/;
/** Every account has an assistant with such a name. */
const assistantName = /^(?:claude|chatgpt|grok|muse)$/i;

const listKnownAgents = (w: Workspace, { source }: MigrationDocument): KnownAgent[] =>
  w.db.all<KnownAgent>(
    `SELECT owner, agentId, IFNULL(importedAgents.name, '') AS name, botId, isIncomplete,
        bots.record ->> '$.instructions' AS instructions
      FROM importedAgents JOIN bots ON bots.id = botId
      WHERE importedAgents.accountId = ? AND platform = ? ORDER BY bots.rowid`,
    ...[w.accountId, source.platform],
  );

/** Returns the bots by what they have received. Those that have nothing are under an empty text. */
function* indexContents(
  w: Workspace,
  bots: Iterable<KnownAgent>,
): Generator<undefined, Map<string, Set<string>>> {
  const index = new Map<string, Set<string>>();
  for (const { botId, instructions } of bots) {
    const notes = w.db.all<{ version: string }>(
      `SELECT version FROM importedParts
        WHERE botId = ? AND kind IN ('instructions', 'memory') AND version <> ''`,
      botId,
    );
    const versions = notes.map(({ version }) => version);
    if (notes.length === 0) versions.push('');
    if (instructions) versions.push(hashOf(instructions));
    for (const version of versions) {
      const known = index.get(version);
      if (known) known.add(botId);
      else index.set(version, new Set([botId]));
    }
    yield;
  }
  return index;
}

function* listContents(agent: MigrationAgent): Generator<string> {
  const instructions = readInstructions(agent);
  if (instructions) yield hashOf(instructions);
  for (const card of agent.passport.cards) yield* listCardVersions(card);
  if (!instructions && agent.passport.cards.length === 0) yield '';
}

interface NamedAgent {
  agent: MigrationAgent;
  /** The bots that may have been created from it, in their order. */
  bots: KnownAgent[];
}

/** Returns which agents and bots have something in common, those with the most first. */
function* findSimilar(w: Workspace, named: NamedAgent[]) {
  const index = yield* indexContents(w, new Set(named.flatMap(({ bots }) => bots)));
  const pairs: { agent: MigrationAgent; botId: string; shared: number }[] = [];
  for (const { agent, bots } of named) {
    if (bots.length === 0) continue;
    const shared = new Map(bots.map(({ botId }) => [botId, 0]));
    for (const version of listContents(agent)) {
      for (const botId of index.get(version) ?? []) {
        const count = shared.get(botId);
        if (count !== undefined) shared.set(botId, count + 1);
      }
      yield;
    }
    for (const [botId, count] of shared) if (count > 0) pairs.push({ agent, botId, shared: count });
  }
  return pairs.sort((one, other) => other.shared - one.shared);
}

/**
 * Finds the bots that earlier imports have created from the agents of a document. An agent is known
 * by its account and id, else by an id that is unique anyway, else by its name. Of several bots with
 * one name, those come first that share the most with the agent, and then the others in their order.
 */
export function* findKnownBots(
  w: Workspace,
  document: MigrationDocument,
): Generator<undefined, Map<MigrationAgent, string>> {
  const records = listKnownAgents(w, document);
  const found = new Map<MigrationAgent, string>();
  const taken = new Set<string>();
  const take = (agent: MigrationAgent, botId: string | undefined) => {
    if (!botId || found.has(agent) || taken.has(botId)) return;
    found.set(agent, botId);
    taken.add(botId);
  };
  const { platform, source_account: account } = document.source;
  const isOfAccount = namesAccount(document);
  const hasAccount = ({ owner, botId }: KnownAgent) => owner !== botId;
  const archived = new Set(records.filter(hasAccount).map(({ botId }) => botId));
  const described = new Set(records.filter((one) => !hasAccount(one)).map(({ botId }) => botId));
  const ids = new Map<string, string>();
  /** The self-description of an assistant and its chat archive become one bot. */
  const names = new Map<string, KnownAgent[]>();
  for (const record of records) {
    const { owner, agentId, botId, name } = record;
    const isOwn = !hasAccount(record);
    const hasId = isOfAccount ? owner === account : isOwn && isGeneratedId(agentId);
    if (hasId) ids.set(agentId, botId);
    else if (isOfAccount ? !archived.has(botId) : isOwn || mainAgent.test(agentId))
      names.set(name, [...(names.get(name) ?? []), record]);
  }
  const named: NamedAgent[] = [];
  for (const agent of document.agents) {
    const { source_agent_id: id, name } = agent;
    const key = id.replace(mainAgent, '');
    take(agent, ids.get(id));
    if (found.has(agent) || (isOfAccount ? key === id : isGeneratedId(id))) continue;
    // Of some bots that an earlier version has imported, only the key is known.
    named.push({ agent, bots: names.get(name) ?? names.get(key) ?? [] });
  }
  for (const { agent, botId } of yield* findSimilar(w, named)) take(agent, botId);
  for (const { agent, bots } of named) {
    // Anybody may have written a team file, and many bots are called “Researcher”.
    const isCertain = ({ botId, isIncomplete }: KnownAgent) =>
      isIncomplete === 1 ||
      isOfAccount ||
      (platform !== 'custom_other' && !(assistantName.test(agent.name) && described.has(botId)));
    take(agent, bots.find((one) => !taken.has(one.botId) && isCertain(one))?.botId);
    yield;
  }
  return found;
}
