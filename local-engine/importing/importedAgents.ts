import type {
  ImportPlatform,
  MigrationAgent,
  MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import type { Workspace } from '../context';
import { changeBot, isArchived, requireBot } from '../workspaces/bots/bots';
import { rescheduleRoutines } from '../workspaces/routines/routines';

/** Identifies an agent of another assistant, so that a later import recognises it. */
export interface AgentKey {
  platform: ImportPlatform;
  /** The account at the other assistant. */
  owner: string;
  agentId: string;
}

/**
 * Returns the account to which the agents belonged. An export that an assistant wrote itself
 * names no account, so its own id keeps it apart from others.
 */
const ownerOf = ({ source, migration_id }: MigrationDocument): string =>
  source.channel === 'prompt_export' ? migration_id : source.source_account;

export const agentKeyOf = (
  document: MigrationDocument,
  { source_agent_id }: MigrationAgent,
): AgentKey => ({
  platform: document.source.platform,
  owner: ownerOf(document),
  agentId: source_agent_id,
});

const isAgent = 'accountId = ? AND platform = ? AND owner = ? AND agentId = ?';
const keyValues = ({ accountId }: Workspace, { platform, owner, agentId }: AgentKey) =>
  [accountId, platform, owner, agentId] as const;

/** Returns the id of the bot that was created from an agent. */
export const findImportedBot = (w: Workspace, agent: AgentKey): string | undefined =>
  w.db.first<{ botId: string }>(
    `SELECT botId FROM importedAgents WHERE ${isAgent}`,
    ...keyValues(w, agent),
  )?.botId;

/**
 * Whether this is the main agent of a chat archive. It gets all chats that belong to no project.
 */
const isMainAgent = (agentId: string) => agentId.endsWith('-main');
/**
 * When an assistant describes itself in a chat, its export names no account. The export's id
 * serves as the owner.
 */
const isSelfDescribed = (owner: string) => owner.startsWith('mig_');

/**
 * The self-description of an assistant and its chat archive become one bot, in whatever order
 * they are imported. Only the name shows that they belong together.
 */
export function findMatchingBot(w: Workspace, agent: AgentKey, name: string): string | undefined {
  const isDescription = isSelfDescribed(agent.owner);
  if (!isDescription && !isMainAgent(agent.agentId)) return undefined;
  const rows = w.db.all<{ owner: string; agentId: string; botId: string }>(
    'SELECT owner, agentId, botId FROM importedAgents WHERE accountId = ? AND platform = ?',
    ...[w.accountId, agent.platform],
  );
  return rows
    .filter(({ owner, agentId }) => (isDescription ? isMainAgent(agentId) : isSelfDescribed(owner)))
    .find(({ botId }) => requireBot(w, botId).settings.name === name)?.botId;
}

/** `isIncomplete` says that the chats of the agent are still to be stored. */
export function saveImportedAgent(
  w: Workspace,
  { platform, owner, agentId }: AgentKey,
  botId: string,
  isIncomplete = false,
) {
  w.db.run(
    `INSERT OR REPLACE INTO importedAgents
        (accountId, platform, owner, agentId, botId, syncedAt, isIncomplete)
      VALUES (?, ?, ?, ?, ?, ?, ?)`,
    ...[w.accountId, platform, owner, agentId, botId, w.clock.now(), Number(isIncomplete)],
  );
}

/** Saves which skill or routine of an agent comes next, in case the import is interrupted. */
export function saveNextPart(w: Workspace, agent: AgentKey, next: number): void {
  w.db.run(`UPDATE importedAgents SET nextPart = ? WHERE ${isAgent}`, next, ...keyValues(w, agent));
}

/** Returns the first skill or routine that an interrupted import has not added, or null. */
export const findNextPart = (w: Workspace, agent: AgentKey): number | null =>
  w.db.first<{ nextPart: number | null }>(
    `SELECT nextPart FROM importedAgents WHERE ${isAgent}`,
    ...keyValues(w, agent),
  )?.nextPart ?? null;

/** Counts the messages in a bot's imported chats. */
export const countImportedMessages = (w: Workspace, botId: string): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM threads CROSS JOIN messages ON threadId = threads.id
      WHERE botId = ? AND threads.record ->> '$.importedFrom' IS NOT NULL`,
    botId,
  )?.count ?? 0;

/** Importing an agent again shows that the user wants its bot, so an archived one returns. */
export function unarchiveBot(w: Workspace, botId: string): void {
  if (!isArchived(w, botId)) return;
  changeBot(w, botId, { hidden: false });
  rescheduleRoutines(w, botId);
}
