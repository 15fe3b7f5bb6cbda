import type {
  ImportPlatform,
  MigrationAgent,
  MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import type { Workspace } from '../context';
import { changeBot, isArchived } from '../workspaces/bots/bots';
import { rescheduleRoutines } from '../workspaces/routines/routines';

/** Identifies an agent of another assistant, so that a later import recognises it. */
export interface AgentKey {
  platform: ImportPlatform;
  /** The account at the other assistant, or the id of the bot if the export names no account. */
  owner: string;
  agentId: string;
  /** The name of the agent in its export. */
  name?: string;
}

/** Team files and the descriptions that assistants write of themselves name no account. */
export const namesAccount = ({ source }: MigrationDocument): boolean =>
  source.channel !== 'prompt_export';

export const agentKeyOf = (
  document: MigrationDocument,
  { source_agent_id, name }: MigrationAgent,
  botId: string,
): AgentKey => ({
  platform: document.source.platform,
  owner: namesAccount(document) ? document.source.source_account : botId,
  agentId: source_agent_id,
  name,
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

/** `isIncomplete` says that the chats of the agent are still to be stored. */
export function saveImportedAgent(
  w: Workspace,
  { platform, owner, agentId, name }: AgentKey,
  botId: string,
  isIncomplete = false,
) {
  w.db.run(
    `INSERT INTO importedAgents
        (accountId, platform, owner, agentId, name, botId, syncedAt, isIncomplete)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET name = excluded.name, botId = excluded.botId,
        syncedAt = excluded.syncedAt, isIncomplete = excluded.isIncomplete`,
    ...[w.accountId, platform, owner, agentId, name ?? null, botId, w.clock.now()],
    Number(isIncomplete),
  );
}

/**
 * Moves the record of a bot to the key that its agent has in this export: files that name no
 * account may number their agents.
 */
export function renewImportedAgent(w: Workspace, agent: AgentKey, botId: string): void {
  if (agent.owner !== botId) return;
  w.db.run(
    `UPDATE OR REPLACE importedAgents SET agentId = ?
      WHERE accountId = ? AND platform = ? AND botId = ? AND owner = botId`,
    ...[agent.agentId, w.accountId, agent.platform, botId],
  );
}

/** Returns the bots that have chats of the account, each with the agent that it came from. */
export const listBotsOfAccount = (w: Workspace, { source }: MigrationDocument) =>
  w.db.all<{ botId: string; agentId: string }>(
    'SELECT botId, agentId FROM importedAgents WHERE accountId = ? AND platform = ? AND owner = ?',
    ...[w.accountId, source.platform, source.source_account],
  );

/** Whether a bot has the chats of an account. It must not get those of another one. */
export const hasAccount = (w: Workspace, botId: string): boolean =>
  w.db.first('SELECT 1 FROM importedAgents WHERE botId = ? AND owner <> botId', botId) !==
  undefined;

/** Counts the messages in a bot's imported chats. */
export const countImportedMessages = (w: Workspace, botId: string): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM threads CROSS JOIN messages ON threadId = threads.id
      WHERE botId = ? AND threads.record ->> '$.importedFrom' IS NOT NULL`,
    botId,
  )?.count ?? 0;

/** Returns an archived bot to the list. Its routines run again. */
export function unarchiveBot(w: Workspace, botId: string): void {
  if (!isArchived(w, botId)) return;
  changeBot(w, botId, { hidden: false });
  rescheduleRoutines(w, botId);
}
