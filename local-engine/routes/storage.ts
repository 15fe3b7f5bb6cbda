/*
 * Reports what takes up space in a workspace and frees it. A clean-up takes two requests: the
 * preview fixes an action and a selection, and the commit names that preview by its ID. Compaction
 * and committed clean-ups answer 202 with a job, whose progress can be read from the jobs route.
 */
import { type Context, Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { Input, readInput } from '../base/http/input';
import { listContextUsage, startCompaction } from '../bot/turn/contextUsage';
import type { ApiEnv } from '../context';
import { validPasskeys } from '../people/passkeys';
import { requireStepUp } from '../people/passkeyTokens';
import { commitCleanUp, getPreviewAction, previewCleanUp } from '../workspaces/storage/cleanUp';
import { CLEAN_UP_ACTIONS, type CleanUpSelection } from '../workspaces/storage/cleanUpCandidates';
import { measureDiskUsage } from '../workspaces/storage/diskUsage';
import { describeJob } from '../workspaces/storage/storageJobs';

/**
 * Both fields may be left out. The selection then has a lower bound of 0 bytes and no pinned
 * items.
 */
const readSelection = (input: Input): CleanUpSelection => ({
  minBytesExclusive: input.optionalNumber('minBytesExclusive') ?? 0,
  pinnedIds: input.has('pinnedIds') ? input.texts('pinnedIds') : [],
});

/** Deleting permanently always needs a passkey. People without one must add it first. */
function requirePurgeConfirmation(c: Context<ApiEnv>, input: Input): void {
  if (validPasskeys(c.var.workspace).length === 0) {
    const text = 'Add a passkey first: you need it to confirm permanent deletion.';
    throw new ApiError(412, 'passkey_needed', text);
  }
  // A request without a grant still reaches requireStepUp, so a missing grant and a wrong one are
  // refused in the same place.
  const grant = input.optionalRecord('stepUpGrant') ?? new Input({});
  // The ID of the preview is part of what gets confirmed, next to the name of the operation.
  requireStepUp(
    c,
    'purge_storage',
    { previewId: input.text('previewId') },
    {
      token: grant.optionalText('token') ?? '',
      digest: grant.optionalText('digest') ?? '',
    },
  );
}

/**
 * Handles three routes, because the stored preview and not the path decides what happens. A purge
 * preview posted to the archive path therefore needs the same confirmation as one posted to the
 * commit path.
 */
async function commitPreview(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  const input = await readInput(c);
  const previewId = input.text('previewId');
  // This must come before commitCleanUp: a refused confirmation throws, and nothing has been
  // deleted yet.
  if (getPreviewAction(w, previewId) === 'purge') requirePurgeConfirmation(c, input);
  await commitCleanUp(w, previewId);
  // The job is found under the ID of the preview, so a client can poll the jobs route with the ID
  // it already has.
  return c.json(describeJob(w, previewId), 202);
}

export const storage = new Hono<ApiEnv>()
  .get('/tolva-storage/usage', async (c) => c.json(await measureDiskUsage(c.var.workspace)))
  .get('/tolva-storage/bots', async (c) =>
    c.json({ bots: await listContextUsage(c.var.workspace) }),
  )
  .get('/tolva-storage/jobs/:id', (c) => c.json(describeJob(c.var.workspace, c.req.param('id'))))
  .post('/tolva-storage/compact', async (c) => {
    const w = c.var.workspace;
    const botIds = (await readInput(c)).texts('botIds');
    // The idempotency key is optional and comes from the header, not from the body.
    const id = startCompaction(w, botIds, c.req.header('idempotency-key'));
    return c.json(describeJob(w, id), 202);
  })
  .post('/tolva-storage/cleanup/preview', async (c) => {
    const input = await readInput(c);
    const selection = readSelection(input.record('selection'));
    // Only an action listed in CLEAN_UP_ACTIONS gets a preview.
    const action = input.oneOf('action', CLEAN_UP_ACTIONS);
    return c.json(await previewCleanUp(c.var.workspace, action, selection));
  })
  .post('/tolva-storage/archive', commitPreview)
  .post('/tolva-storage/cleanup/commit', commitPreview)
  .post('/tolva-storage/trash/restore', commitPreview);
