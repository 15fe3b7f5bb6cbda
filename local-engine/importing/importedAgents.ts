import type { ImportPlatform } from '../../src/engine/migration/document';
import type { Workspace } from '../context';
import { changeBot, findBot, isArchived } from '../homes/bots/bots';
import { replanRoutines } from '../homes/routines/routines';

/** By this an agent of another assistant is known again. */
export interface AgentKey {
  platform: ImportPlatform;
  /** Its account there. */
  owner: string;
  agentId: string;
}

/** The bot that an agent has become. */
export function findImported(w: Workspace, { platform, owner, agentId }: AgentKey) {
  const sql = `SELECT botId FROM importedAgents
    WHERE accountId = ? AND platform = ? AND owner = ? AND agentId = ?`;
  return w.db.first<{ botId: string }>(sql, w.accountId, platform, owner, agentId)?.botId;
}

/** The agent to which all chats of an archive belong that no project has. */
const isMain = (agentId: string) => agentId.endsWith('-main');
/** An assistant that has described itself names no account, only its export. */
const isDescribed = (owner: string) => owner.startsWith('mig_');

/** What an assistant tells of itself and what its archive holds make one bot, in whatever order they
 * come. Only its name says that they belong together. */
export function findOtherHalf(w: Workspace, agent: AgentKey, name: string): string | undefined {
  const isTold = isDescribed(agent.owner);
  if (!isTold && !isMain(agent.agentId)) return undefined;
  const rows = w.db.all<{ owner: string; agentId: string; botId: string }>(
    'SELECT owner, agentId, botId FROM importedAgents WHERE accountId = ? AND platform = ?',
    ...[w.accountId, agent.platform],
  );
  return rows
    .filter(({ owner, agentId }) => (isTold ? isMain(agentId) : isDescribed(owner)))
    .find(({ botId }) => findBot(w, botId).settings.name === name)?.botId;
}

export function noteImported(w: Workspace, { platform, owner, agentId }: AgentKey, botId: string) {
  w.db.run(
    `INSERT OR REPLACE INTO importedAgents (accountId, platform, owner, agentId, botId, syncedAt)
      VALUES (?, ?, ?, ?, ?, ?)`,
    ...[w.accountId, platform, owner, agentId, botId, w.clock.now()],
  );
}

/** How many messages a bot was given from elsewhere. */
export const countStored = (w: Workspace, botId: string): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM threads CROSS JOIN messages ON threadId = threads.id
      WHERE botId = ? AND threads.record ->> '$.importedFrom' IS NOT NULL`,
    botId,
  )?.count ?? 0;

/** Whoever brings over an agent again wants to have it, also when its bot was put away. */
export function wakeBot(w: Workspace, botId: string): void {
  if (!isArchived(w, botId)) return;
  changeBot(w, botId, { hidden: false });
  replanRoutines(w, botId);
}
