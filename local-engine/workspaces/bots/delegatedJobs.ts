import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { requireThread } from '../threads/threads';

/** One bot's part of a job that several bots share. */
export interface JobNode {
  id: string;
  parentId?: string;
  botId: string;
  botName: string;
  threadId: string;
  status: 'running' | 'needs_input' | 'waiting' | 'completed' | 'failed' | 'cancelled';
  outcome?: string;
  createdAt: number;
  finishedAt?: number;
}

type NewJobNode = Omit<JobNode, 'id' | 'createdAt'>;

/** `rootThreadId` is the thread in which the whole job began. */
export function addJobNode(w: Workspace, rootThreadId: string, fields: NewJobNode): JobNode {
  const node: JobNode = { ...fields, id: newId(), createdAt: w.clock.now() };
  w.db.run(
    'INSERT INTO jobs (id, accountId, rootThreadId, createdAt, record) VALUES (?, ?, ?, ?, ?)',
    node.id,
    w.accountId,
    rootThreadId,
    node.createdAt,
    JSON.stringify(node),
  );
  return node;
}

export function changeJobNode(w: Workspace, node: JobNode, change: Partial<JobNode>): JobNode {
  const changed = { ...node, ...change };
  const sql = 'UPDATE jobs SET record = ? WHERE id = ? AND accountId = ?';
  w.db.run(sql, JSON.stringify(changed), node.id, w.accountId);
  return changed;
}

export const listJobNodes = (w: Workspace, rootThreadId: string, since: number): JobNode[] =>
  w.db
    .all<{ id: string; record: string }>(
      `SELECT id, record FROM jobs WHERE rootThreadId = ? AND accountId = ? AND createdAt >= ?
        ORDER BY createdAt, rowid`,
      rootThreadId,
      w.accountId,
      since,
    )
    .map(({ id, record }) => ({ ...JSON.parse(record), id }));

/** Whether the bot works in this thread for another bot that waits for the result. */
export const isWorkingForOther = (w: Workspace, threadId: string): boolean =>
  w.db.first(
    `SELECT 1 FROM jobs WHERE accountId = ? AND ${jsonFieldSql('record', '$.threadId')} = ?
      AND ${jsonFieldSql('record', '$.parentId')} IS NOT NULL
      AND ${jsonFieldSql('record', '$.status')} IN ('running', 'needs_input')`,
    w.accountId,
    threadId,
  ) !== undefined;

export interface BotInThread {
  botId: string;
  threadId: string;
}

/**
 * Returns a bot with those that have given it the task of its thread. It may only do what all of
 * them may do.
 */
export const listResponsibleBots = (
  w: Workspace,
  { botId, threadId }: BotInThread,
): BotInThread[] => [
  { botId, threadId },
  ...w.db.all<BotInThread>(
    `SELECT botId, id AS threadId FROM threads
      WHERE accountId = ? AND botId IS NOT NULL AND id IN (SELECT value FROM json_each(?))`,
    w.accountId,
    JSON.stringify(requireThread(w, threadId).settings.askedFrom ?? []),
  ),
];

/** Cancels all unfinished parts of a job. */
export function cancelJobNodes(w: Workspace, rootThreadId: string): void {
  for (const node of listJobNodes(w, rootThreadId, 0)) {
    if (node.finishedAt) continue;
    changeJobNode(w, node, { status: 'cancelled', finishedAt: w.clock.now() });
  }
}
