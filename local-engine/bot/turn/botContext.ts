import type { Workspace } from '../../context';
import { type Bot, findBot, listBots } from '../../homes/bots/bots';
import { addJob, findJobByKey, type Job, moveJob, noteProgress } from '../../homes/storage/jobs';
import { readBranch } from '../../homes/threads/history';
import { findThread } from '../../homes/threads/threads';
import { readWindow } from '../../reach/models/modelServer';
import { accessTo, findModel } from '../../reach/models/providers';
import { selectionOf } from '../../reach/models/selection';
import type { ModelSelection } from '../../wire';
import { compactThread } from './compact';
import { PICTURE_TOKENS } from './countMessage';

interface Used {
  tokens: number;
  share: number | null;
}

/** What the model has counted when it was asked last, unless the conversation was summed up since. */
function readLastUse(w: Workspace, threadId: string, since: number): Used | undefined {
  return w.db.first<Used>(
    `SELECT input + output AS tokens, cachedInput * 100.0 / NULLIF(input, 0) AS share FROM usage
      WHERE accountId = ? AND threadId = ? AND at > ? AND input > 0 ORDER BY seq DESC LIMIT 1`,
    w.accountId,
    threadId,
    since,
  );
}

/** What the pictures of a conversation take of it. */
function countPictures(w: Workspace, threadId: string): number {
  const attachments = readBranch(w, threadId).flatMap((message) => message.attachments ?? []);
  return attachments.filter(({ kind }) => kind === 'image').length * PICTURE_TOKENS;
}

async function windowOf(w: Workspace, choice: ModelSelection): Promise<number | null> {
  const found = findModel(w, choice);
  if (!found) return null;
  return readWindow(accessTo(w, found.provider), found.option).catch(() => null);
}

const percent = (part: number, whole: number): number => Math.min(100, (part * 100) / whole);

/** How full the main conversation of a bot is. What no model has counted is not guessed. */
async function describeContext(w: Workspace, { id, threadId }: Bot) {
  const { compactedAt = null } = findThread(w, threadId).settings;
  const used = readLastUse(w, threadId, compactedAt ?? 0);
  const window = used && (await windowOf(w, selectionOf({ w, botId: id, threadId })));
  return {
    id,
    tokens: used?.tokens ?? null,
    windowPct: used && window ? percent(used.tokens, window) : null,
    mediaPct: used ? percent(countPictures(w, threadId), used.tokens) : null,
    cacheHitPct: used?.share ?? null,
    lastCompactAt: compactedAt && new Date(compactedAt).toISOString(),
  };
}

export const listContexts = (w: Workspace) =>
  Promise.all(
    listBots(w)
      .filter(({ settings }) => !settings.hidden)
      .map((bot) => describeContext(w, bot)),
  );

/** Sums up one conversation after the other. A bot that answers is waited for, and works on. */
async function compactAll(w: Workspace, job: Job, bots: Bot[]): Promise<void> {
  const errors: { code: string; id: string }[] = [];
  for (const [done, { id, threadId }] of bots.entries()) {
    noteProgress(job.id, done / bots.length);
    try {
      await w.turns.of(threadId)?.done;
      await compactThread(w, threadId);
    } catch (error) {
      errors.push({ code: (error as { code?: string }).code ?? 'failed', id });
    }
  }
  const isLost = errors.length === bots.length;
  const state = errors.length === 0 ? 'completed' : isLost ? 'failed' : 'partial';
  await w.db.insist(() => moveJob(w, job, state, { errors }));
}

/** Begins to sum up the main conversations of these bots; the same request begins it once. */
export function startCompacting(w: Workspace, botIds: string[], key: string | undefined): string {
  const known = key && findJobByKey(w, key);
  if (known) return known.id;
  const bots = botIds.map((id) => findBot(w, id));
  const job = addJob(w, 'running', { action: 'compact', ...(key && { key }) });
  compactAll(w, job, bots).catch(console.error);
  return job.id;
}
