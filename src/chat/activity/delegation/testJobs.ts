/*
 * Builds small jobs for tests, in which each node is by default a running task of its own bot,
 * given by `root`.
 */
import type { ThreadJob, ThreadJobNode } from '../../../engine/endpoints/threadJob';

export const node = (id: string, values: Partial<ThreadJobNode> = {}): ThreadJobNode => ({
  id,
  botId: id,
  botName: id,
  threadId: `${id}-t`,
  parentId: 'root',
  status: 'running',
  reply: 'none',
  createdAt: 1,
  ...values,
});

export const job = (nodes: ThreadJobNode[], needsInput: string[] = []): ThreadJob => ({
  since: 0,
  version: `${nodes.length}`,
  nodes,
  needsInput: needsInput.map((id) => ({ id })),
});

/**
 * The explicit undefined overrides the default parent, so the root is not listed as a delegated
 * task.
 */
export const root = node('root', { botName: 'Tolva', parentId: undefined });
