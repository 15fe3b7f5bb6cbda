import { isUsableTime } from '../../../src/i18n/isUsableTime';
import type { Workspace } from '../../context';
import { modelSelectionOf } from '../../integrations/models/modelSelection';
import { readContextWindow } from '../../integrations/models/modelServer';
import { findModel, modelServerAccess } from '../../integrations/models/providers';
import type { ModelSelection } from '../../wire';
import { type Bot, listBots, requireBot } from '../../workspaces/bots/bots';
import {
  addJob,
  findJobByKey,
  type StorageJob,
  setProgress,
  updateJob,
} from '../../workspaces/storage/storageJobs';
import { readBranch } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { compactThread } from './compactConversation';
import { PICTURE_TOKENS } from './messageTokens';

interface ContextUse {
  tokens: number;
  share: number | null;
}

/**
 * Returns the token count of the last model request, or undefined if the conversation has been
 * summarized since.
 */
function readLastUse(w: Workspace, threadId: string, since: number): ContextUse | undefined {
  return w.db.first<ContextUse>(
    `SELECT input + output AS tokens, cachedInput * 100.0 / NULLIF(input, 0) AS share FROM usage
      WHERE accountId = ? AND threadId = ? AND at > ? AND input > 0 ORDER BY seq DESC LIMIT 1`,
    w.accountId,
    threadId,
    since,
  );
}

function countPictureTokens(w: Workspace, threadId: string): number {
  const attachments = readBranch(w, threadId).flatMap((message) => message.attachments ?? []);
  return attachments.filter(({ kind }) => kind === 'image').length * PICTURE_TOKENS;
}

async function findContextWindow(w: Workspace, choice: ModelSelection): Promise<number | null> {
  const found = findModel(w, choice);
  if (!found) return null;
  return readContextWindow(modelServerAccess(w, found.provider), found.option).catch(() => null);
}

const percent = (part: number, total: number): number => Math.min(100, (part * 100) / total);

/**
 * Returns how full the context window of a bot's main conversation is. Values are null until a
 * model has reported its token count.
 */
async function describeContextUsage(w: Workspace, { id, threadId }: Bot) {
  const { compactedAt = null } = requireThread(w, threadId).settings;
  const used = readLastUse(w, threadId, compactedAt ?? 0);
  const window = used && (await findContextWindow(w, modelSelectionOf({ w, botId: id, threadId })));
  return {
    id,
    tokens: used?.tokens ?? null,
    windowPct: used && window ? percent(used.tokens, window) : null,
    mediaPct: used ? percent(countPictureTokens(w, threadId), used.tokens) : null,
    cacheHitPct: used?.share ?? null,
    lastCompactAt: isUsableTime(compactedAt) ? new Date(compactedAt).toISOString() : null,
  };
}

export const listContextUsage = (w: Workspace) =>
  Promise.all(
    listBots(w)
      .filter(({ settings }) => !settings.hidden)
      .map((bot) => describeContextUsage(w, bot)),
  );

/**
 * Summarizes the conversations one after the other. If a bot is answering, its turn finishes
 * first.
 */
async function compactBots(w: Workspace, job: StorageJob, bots: Bot[]): Promise<void> {
  const errors: { code: string; id: string }[] = [];
  for (const [done, { id, threadId }] of bots.entries()) {
    setProgress(job.id, done / bots.length);
    try {
      await w.turns.get(threadId)?.done;
      await compactThread(w, threadId);
    } catch (error) {
      errors.push({ code: (error as { code?: string }).code ?? 'failed', id });
    }
  }
  const isFailed = errors.length === bots.length;
  const state = errors.length === 0 ? 'completed' : isFailed ? 'failed' : 'partial';
  await w.db.retryUntilStored(() => updateJob(w, job, state, { errors }));
}

/**
 * Starts a job that summarizes the main conversations of these bots. A repeated request with the
 * same key returns the first job.
 */
export function startCompaction(w: Workspace, botIds: string[], key: string | undefined): string {
  const existing = key && findJobByKey(w, key);
  if (existing) return existing.id;
  const bots = botIds.map((id) => requireBot(w, id));
  const job = addJob(w, 'running', { action: 'compact', ...(key && { key }) });
  compactBots(w, job, bots).catch(console.error);
  return job.id;
}
