/*
 * Reads the state of a job that several bots share, either at once or by long polling. The
 * response passes through `normalizeThreadJob`, which drops unusable nodes and shortens long
 * texts. A caller can hand the `since` and `version` of one result to the next `readThreadJob`
 * call.
 */
import type { RequestCore } from '../client/requestCore';
import {
  asCleanText,
  asLabel,
  asNumber,
  asRecord,
  asSentText,
  collect,
  isNumber,
  nonEmptyText,
  oneOf,
} from '../records/coerce';
import { cutText } from '../shortenText';

/**
 * Both the type of `status` and the check in `normalizeNode` come from this list, so a new status
 * has to be added here or its nodes disappear.
 */
const statuses = [
  'queued',
  'running',
  'needs_input',
  'waiting',
  'resume',
  'completed',
  'failed',
  'cancelled',
] as const;

/** What one bot has to do in a job that several bots work on together. */
export interface ThreadJobNode {
  id: string;
  botId: string;
  threadId: string;
  parentId?: string;
  groupId?: string;
  botName: string;
  status: (typeof statuses)[number];
  outcome?: string;
  reply: 'required' | 'optional' | 'none';
  createdAt: number;
  finishedAt?: number;
}

export interface ThreadJob {
  since: number;
  version: string;
  nodes: ThreadJobNode[];
  needsInput: { id: string }[];
}

/**
 * Returns null for a node that cannot be placed or shown, and `collect` then leaves it out.
 */
function normalizeNode(value: unknown): ThreadJobNode | null {
  const node = asRecord(value);
  const id = nonEmptyText(node.id);
  const botId = nonEmptyText(node.botId);
  const threadId = nonEmptyText(node.threadId);
  const status = oneOf(node.status, statuses);
  // These four fields have no sensible default. An unknown status drops the node as well.
  if (!id || !botId || !threadId || !status) return null;
  const parentId = nonEmptyText(node.parentId);
  const groupId = nonEmptyText(node.groupId);
  // Empty optional fields are omitted below instead of being set to an empty string, so an outcome
  // of only spaces leaves no `outcome` key.
  const outcome = cutText(asCleanText(node.outcome), 240);
  return {
    id,
    botId,
    threadId,
    ...(parentId && { parentId }),
    ...(groupId && { groupId }),
    botName: cutText(asLabel(node.botName, 'Коллега'), 160),
    status,
    ...(outcome && { outcome }),
    reply: oneOf(node.reply, ['required', 'optional']) ?? 'none',
    createdAt: asNumber(node.createdAt),
    ...(isNumber(node.finishedAt) && { finishedAt: node.finishedAt }),
  };
}

/**
 * Never returns null: a response without usable fields gives a job with empty lists. Nodes and
 * open questions are capped at 100 each.
 */
export function normalizeThreadJob(value: unknown): ThreadJob {
  const job = asRecord(value);
  return {
    since: asNumber(job.since),
    version: asSentText(job.version),
    nodes: collect(job.nodes, normalizeNode, 100),
    needsInput: collect(
      job.needsInput,
      (entry) => {
        const id = nonEmptyText(asRecord(entry).id);
        return id ? { id } : null;
      },
      100,
    ),
  };
}

const encode = encodeURIComponent;

/** With `wait`, the engine responds when the job changes, or after `wait` ms (long polling). */
export function readThreadJob(
  client: RequestCore,
  threadId: string,
  since?: number,
  { wait, version }: { wait?: number; version?: string } = {},
  signal?: AbortSignal,
): Promise<ThreadJob> {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries({ since, wait, version })) {
    // Only undefined is skipped, so a `since` of 0 is still sent.
    if (value !== undefined) query.set(name, String(value));
  }
  // The request timeout has to outlast the wait, or a long poll would be cut off before the engine
  // responds. A `wait` of 25000 gives a timeout of 55000 ms, and no `wait` gives 30000 ms.
  const path = `/api/threads/${encode(threadId)}/job`;
  return client.request(
    query.size > 0 ? `${path}?${query}` : path,
    { signal },
    normalizeThreadJob,
    (wait ?? 0) + 30_000,
  );
}
