import type { ThreadJob, ThreadJobNode } from '../../../engine/endpoints/threadJob';

export type ExchangeState = 'working' | 'queued' | 'waiting' | 'needs-you' | 'done' | 'failed';

/** A task that one bot gave to another. */
export interface DelegationExchange {
  id: string;
  /** Missing if the user gave the task. */
  asker?: { botId?: string; name: string };
  helper: { botId: string; name: string };
  /** The thread in which the helper works. */
  threadId: string;
  state: ExchangeState;
  /** 0 if unknown. */
  createdAt: number;
  finishedAt?: number;
  outcome?: string;
}

const states: Record<ThreadJobNode['status'], ExchangeState> = {
  queued: 'queued',
  running: 'working',
  needs_input: 'needs-you',
  waiting: 'waiting',
  resume: 'waiting',
  completed: 'done',
  failed: 'failed',
  cancelled: 'failed',
};

export const exchangeState = (node: ThreadJobNode, needsInput: boolean): ExchangeState =>
  needsInput ? 'needs-you' : states[node.status];

export const isExchangeFinished = ({ state }: DelegationExchange): boolean =>
  state === 'done' || state === 'failed';

/**
 * Lists the tasks that bots have given to each other for a thread (its "job"). Unfinished tasks
 * come first, and within each group the newest ones.
 */
export function jobGraphExchanges(job: ThreadJob, fallbackName: string): DelegationExchange[] {
  const nodes = new Map(job.nodes.map((node) => [node.id, node]));
  const waiting = new Set(job.needsInput.map(({ id }) => id));
  const exchanges: DelegationExchange[] = [];
  for (const node of job.nodes) {
    const { id, parentId, groupId, botId, botName, threadId, createdAt, finishedAt, outcome } =
      node;
    const parent = parentId && nodes.get(parentId);
    if (!parentId || groupId || (parent && parent.botId === botId)) continue;
    exchanges.push({
      id,
      asker: parent ? { botId: parent.botId, name: parent.botName } : { name: fallbackName },
      helper: { botId, name: botName },
      threadId,
      state: exchangeState(node, waiting.has(id)),
      createdAt,
      finishedAt,
      outcome,
    });
  }
  return exchanges.sort(
    (one, other) =>
      Number(isExchangeFinished(one)) - Number(isExchangeFinished(other)) ||
      other.createdAt - one.createdAt,
  );
}
