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

/**
 * The agents whose bots exist. A restored backup can name a deleted bot that another account of this
 * engine still has.
 */
export const presentAgents = `importedAgents
  JOIN bots ON bots.id = botId AND bots.accountId = importedAgents.accountId`;

const isAgent = 'importedAgents.accountId = ? AND platform = ? AND owner = ? AND agentId = ?';
const keyValues = ({ accountId }: Workspace, { platform, owner, agentId }: AgentKey) =>
  [accountId, platform, owner, agentId] as const;

/** Returns the id of the bot that was created from an agent, unless it was deleted. */
export const findImportedBot = (w: Workspace, agent: AgentKey): string | undefined =>
  w.db.first<{ botId: string }>(
    `SELECT botId FROM ${presentAgents} WHERE ${isAgent}`,
    ...keyValues(w, agent),
  )?.botId;

/** `isIncomplete` says that the chats of the agent are still to be stored. */
export function saveImportedAgent(
  w: Workspace,
  agent: AgentKey,
  botId: string,
  isIncomplete = false,
): void {
  const { platform, owner, name = '' } = agent;
  // Files that name no account may number their agents, so the bot can have another key today.
  if (owner === botId) {
    const sql = 'DELETE FROM importedAgents WHERE accountId = ? AND platform = ? AND owner = ?';
    w.db.run(sql, w.accountId, platform, owner);
  }
  w.db.run(
    `INSERT INTO importedAgents
        (accountId, platform, owner, agentId, name, botId, syncedAt, isIncomplete)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET name = excluded.name, syncedAt = excluded.syncedAt,
        isIncomplete = excluded.isIncomplete`,
    ...[...keyValues(w, agent), name, botId, w.clock.now(), Number(isIncomplete)],
  );
}

/**
 * Call this when a new bot takes the place of a deleted one. If both had the same texts, a later import
 * could not tell them apart.
 */
export function forgetDeletedBot(w: Workspace, botId: string): void {
  const sql = 'DELETE FROM importedAgents WHERE accountId = ? AND botId = ? AND owner = botId';
  w.db.run(sql, w.accountId, botId);
}

/** Returns the bots that have had chats of the account, also deleted ones, with their agents. */
export const listBotsOfAccount = (w: Workspace, { source }: MigrationDocument) =>
  new Map(
    w.db
      .all<{ botId: string; agentId: string }>(
        `SELECT botId, agentId FROM importedAgents
          WHERE accountId = ? AND platform = ? AND owner = ?`,
        ...[w.accountId, source.platform, source.source_account],
      )
      .map(({ botId, agentId }) => [botId, agentId]),
  );

/** Whether it is known from which agent a bot was created. It must not get the texts of another one. */
export const isImported = (w: Workspace, botId: string): boolean =>
  w.db.first('SELECT 1 FROM importedAgents WHERE botId = ?', botId) !== undefined;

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
