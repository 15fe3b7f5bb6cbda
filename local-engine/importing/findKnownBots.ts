import type { JsonItem } from '../../src/engine/migration/jsonStream';
import type { MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { createTextHasher } from '../base/database/importedTexts';
import { isGeneratedId } from '../base/ids';
import type { Workspace } from '../context';
import { readSkillText } from './importAgent';
import { namesAccount } from './importedAgents';
import { readCardText } from './importedCards';
import { readOriginalSchedules } from './importedSchedules';
import { readInstructions } from './importInstructions';
import { readRoutine } from './importRoutines';
import { parseSkill } from './importSkills';
import type { ReceivedImport } from './receiveImport';

interface KnownAgent {
  owner: string;
  agentId: string;
  name: string;
  botId: string;
  /** An import has been interrupted before this bot got anything, or there was nothing for it. */
  isBlank: number;
}

/** Returns the hashes of all texts of an agent, as imports note them. */
function* hashTexts(
  w: Workspace,
  agent: MigrationAgent,
  skills: JsonItem[],
): Generator<undefined, Set<string>> {
  const hashOf = createTextHasher();
  const hashes = new Set<string>();
  const instructions = readInstructions(agent);
  if (instructions) hashes.add(hashOf('instructions', instructions));
  for (const card of agent.passport.cards) {
    const text = readCardText(card);
    hashes.add(hashOf('memory', text)).add(hashOf('refused memory', text));
    yield;
  }
  for (const skill of skills) {
    hashes.add(hashOf('skill', readSkillText(parseSkill(skill))));
    yield;
  }
  for (const routine of agent.routines) {
    hashes.add(hashOf('routine', readRoutine(w, routine).text));
    yield;
  }
  return hashes;
}

/**
 * Returns a function that finds the bots that have received a text. Hundreds of agents can have the
 * same texts, so it reads each once.
 */
function createReceiverFinder({ db, accountId }: Workspace) {
  const known = new Map<string, string[]>();
  return (hash: string): string[] => {
    const sql = 'SELECT botId FROM importedParts WHERE accountId = ? AND hash = ?';
    const botIds =
      known.get(hash) ?? db.all<{ botId: string }>(sql, accountId, hash).map(({ botId }) => botId);
    known.set(hash, botIds);
    return botIds;
  };
}

/**
 * Finds the bots that earlier imports have created from the agents of a document, also deleted ones.
 * An agent is known by its account and id, or by an id that is unique anyway. All others are known by
 * their name together with any text that the bot has received.
 */
export function* findKnownBots(
  w: Workspace,
  { document, skills }: Pick<ReceivedImport, 'document' | 'skills'>,
): Generator<undefined, Map<MigrationAgent, string>> {
  const { platform, source_account: account } = document.source;
  const records = w.db.all<KnownAgent>(
    `SELECT owner, agentId, name, botId, NOT EXISTS (SELECT 1 FROM importedParts AS part
        WHERE part.accountId = importedAgents.accountId AND part.botId = importedAgents.botId
      ) AS isBlank
      FROM importedAgents LEFT JOIN bots ON bots.id = botId
      WHERE importedAgents.accountId = ? AND platform = ?
      ORDER BY bots.id IS NULL, syncedAt DESC, importedAgents.rowid`,
    ...[w.accountId, platform],
  );
  const isOfAccount = namesAccount(document);
  const hasAccount = new Set(
    records.filter(({ owner, botId }) => owner !== botId).map(({ botId }) => botId),
  );
  const ids = new Map<string, string>();
  const names = new Map<string, Set<string>>();
  for (const { owner, agentId, name, botId } of records) {
    const isUnique = owner === botId && isGeneratedId(agentId);
    if (isOfAccount ? owner === account : isUnique) ids.set(agentId, ids.get(agentId) ?? botId);
    // A bot must not get the chats of two accounts.
    else if (!isOfAccount || !hasAccount.has(botId))
      names.set(name, (names.get(name) ?? new Set()).add(botId));
  }
  const blank = new Set(records.filter(({ isBlank }) => isBlank).map(({ botId }) => botId));
  const findReceivers = createReceiverFinder(w);
  const found = new Map<MigrationAgent, string>();
  const pairs: { agent: MigrationAgent; botId: string; shared: number }[] = [];
  const addSchedules = readOriginalSchedules(document);
  for (const [index, agent] of document.agents.entries()) {
    const { source_agent_id: id, name } = agent;
    const botId = ids.get(id);
    if (botId) found.set(agent, botId);
    const sameName = names.get(name);
    if (botId || !sameName || (!isOfAccount && isGeneratedId(id))) continue;
    const hashes = yield* hashTexts(w, addSchedules(agent), skills[index] ?? []);
    const counts = new Map<string, number>();
    for (const hash of hashes) {
      for (const botId of findReceivers(hash)) counts.set(botId, (counts.get(botId) ?? 0) + 1);
      yield;
    }
    for (const botId of sameName) {
      const shared = counts.get(botId) ?? 0;
      if (shared > 0 || blank.has(botId)) pairs.push({ agent, botId, shared });
    }
  }
  const taken = new Set(found.values());
  // Of equally similar bots, the one that was used last goes on. Deleted ones come last.
  for (const { agent, botId } of pairs.sort((one, other) => other.shared - one.shared)) {
    if (found.has(agent) || taken.has(botId)) continue;
    found.set(agent, botId);
    taken.add(botId);
  }
  return found;
}
