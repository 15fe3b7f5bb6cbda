import type {
  MigrationAgent,
  MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import { hashOf, isGeneratedId } from '../base/ids';
import type { Workspace } from '../context';
import { type Bot, listBots } from '../workspaces/bots/bots';
import { readInstructions } from './importAgent';
import { hasNoAccount, namesAccount } from './importedAgents';
import { readReceivedCards } from './importedCards';
import { readPartNotes } from './receivedParts';

interface AgentRecord {
  owner: string;
  agentId: string;
  name: string | null;
  botId: string;
  isIncomplete: number;
  hasAccount: number;
}

interface KnownAgent {
  record: AgentRecord;
  bot: Bot;
}

/** The main agent of a chat archive has all chats that belong to no project. */
const mainAgent = /-main$/;
/** Agents without a usable name are numbered, so the next file may give the key to another one. */
const isNumbered = (key: string) => /^(?:grok-bot|agent)-\d+$/.test(key);

/**
 * Returns what identifies the agent of an earlier import. The record of an earlier version has no
 * name, so its bot's name may serve as one.
 */
function marksOfRecord(record: AgentRecord, bot: Bot, isOfAccount: boolean): string[] {
  const { owner, agentId, hasAccount } = record;
  const name = record.name ?? bot.settings.name;
  if (hasAccount) {
    const marks = [`account ${owner} ${agentId}`];
    const key = agentId.replace(mainAgent, '');
    return key === agentId ? marks : [...marks, `main ${name}`, `main ${key}`];
  }
  const marks = isNumbered(agentId) ? [] : [`key ${agentId}`];
  if (record.name !== null || isNumbered(agentId)) marks.push(`name ${name}`);
  return isOfAccount ? marks : [...marks, `free ${name}`, `free ${agentId}`];
}

/**
 * Returns by which marks an agent is looked for, the most certain first. The self-description of
 * an assistant and its chat archive become one bot, in whatever order they are imported. Only the
 * name shows that they belong together.
 */
function marksOfAgent(document: MigrationDocument, agent: MigrationAgent): string[] {
  const { source_agent_id: id, name } = agent;
  if (namesAccount(document)) {
    const marks = [`account ${document.source.source_account} ${id}`];
    const key = id.replace(mainAgent, '');
    return key === id ? marks : [...marks, `free ${name}`, `free ${key}`];
  }
  if (isGeneratedId(id)) return [`key ${id}`];
  return [`key ${id}`, `name ${name}`, `main ${name}`, `main ${id}`];
}

/**
 * Returns a function that says whether a bot has received something that an agent has. Anybody may
 * have written a team file, and many bots are called “Researcher”.
 */
function createContentCheck(w: Workspace, { source: { channel } }: MigrationDocument) {
  const receivedCards = new Map<string, ReturnType<typeof readReceivedCards>>();
  return (agent: MigrationAgent, { record, bot }: KnownAgent): boolean => {
    if (record.isIncomplete) return true;
    const { instructions } = bot.settings;
    const wanted = readInstructions(agent);
    const notes = readPartNotes(w, { botId: bot.id, kind: 'instructions', name: channel });
    const hasReceived = notes.some(({ version }) => version === hashOf(wanted));
    if (wanted && (wanted === instructions || hasReceived)) return true;
    const received = receivedCards.get(bot.id) ?? readReceivedCards(w, bot.id);
    receivedCards.set(bot.id, received);
    const { cards } = agent.passport;
    if (!wanted && cards.length === 0) return !instructions && received.isEmpty;
    return cards.some(received.has);
  };
}

const lastUseOf = (w: Workspace, botId: string): number =>
  w.db.first<{ at: number }>(
    `SELECT IFNULL(MAX(lastAt), 0) AS at FROM threads
      WHERE botId = ? AND record ->> '$.importedFrom' IS NULL`,
    botId,
  )?.at ?? 0;

/** Earlier versions have created some bots several times. The one that was used last goes on. */
function chooseBot(w: Workspace, bots: Bot[]): Bot | undefined {
  const active = bots.filter(({ settings }) => !settings.hidden);
  const [first, ...others] = active.length > 0 ? active : bots;
  if (!first || others.length === 0) return first;
  const uses = new Map([first, ...others].map((bot) => [bot, lastUseOf(w, bot.id)]));
  const lastUse = Math.max(...uses.values());
  return [...uses.keys()].find((bot) => uses.get(bot) === lastUse);
}

function indexKnownAgents(w: Workspace, { source: { platform } }: MigrationDocument) {
  const records = w.db.all<AgentRecord>(
    `SELECT *, NOT ${hasNoAccount} AS hasAccount FROM importedAgents
      WHERE accountId = ? AND platform = ?`,
    ...[w.accountId, platform],
  );
  const bots = new Map(listBots(w).map((bot) => [bot.id, bot]));
  const botsOfAccounts = new Set(records.flatMap((one) => (one.hasAccount ? one.botId : [])));
  const index = new Map<string, KnownAgent[]>();
  for (const record of records) {
    const bot = bots.get(record.botId);
    if (!bot) continue;
    for (const mark of marksOfRecord(record, bot, botsOfAccounts.has(bot.id))) {
      const known = index.get(mark);
      if (known) known.push({ record, bot });
      else index.set(mark, [{ record, bot }]);
    }
  }
  return index;
}

/**
 * Finds the bots that earlier imports have created from the agents of a document. Pauses after each
 * agent.
 */
export function* findKnownBots(
  w: Workspace,
  document: MigrationDocument,
): Generator<undefined, Map<MigrationAgent, string>> {
  const index = indexKnownAgents(w, document);
  const hasSameContent = createContentCheck(w, document);
  const isFromAnybody = document.source.platform === 'custom_other' && !namesAccount(document);
  const found = new Map<MigrationAgent, string>();
  const taken = new Set<string>();
  for (const agent of document.agents) {
    const isCertain = !isFromAnybody || isGeneratedId(agent.source_agent_id);
    for (const mark of marksOfAgent(document, agent)) {
      const matching = (index.get(mark) ?? []).filter(
        (known) => !taken.has(known.bot.id) && (isCertain || hasSameContent(agent, known)),
      );
      const bot = chooseBot(w, [...new Set(matching.map((known) => known.bot))]);
      if (!bot) continue;
      found.set(agent, bot.id);
      taken.add(bot.id);
      break;
    }
    yield;
  }
  return found;
}
