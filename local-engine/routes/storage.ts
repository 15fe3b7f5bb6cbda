import { type Context, Hono } from 'hono';
import { Input, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { listContexts, startCompacting } from '../bot/turn/botContext';
import type { ApiEnv } from '../context';
import { ACTIONS, type Selection } from '../homes/storage/candidates';
import { actionOf, commitCleanUp, previewCleanUp } from '../homes/storage/cleanUp';
import { describeJob } from '../homes/storage/jobs';
import { measureUsage } from '../homes/storage/usage';
import { validPasskeys } from '../people/passkeys';
import { needStepUp } from '../people/passkeyTokens';

const readSelection = (input: Input): Selection => ({
  minBytesExclusive: input.optionalNumber('minBytesExclusive') ?? 0,
  pinnedIds: input.has('pinnedIds') ? input.texts('pinnedIds') : [],
});

/** Nothing is deleted for ever on a word alone: it takes a passkey, and whoever has none gets one first. */
function needConfirmedPurge(c: Context<ApiEnv>, input: Input): void {
  if (validPasskeys(c.var.workspace).length === 0) {
    const text = 'Add a passkey first: with it you confirm what is deleted for ever.';
    throw new Refusal(412, 'passkey_needed', text);
  }
  const grant = input.optionalRecord('stepUpGrant') ?? new Input({});
  needStepUp(
    c,
    'purge_storage',
    { previewId: input.text('previewId') },
    {
      token: grant.optionalText('token') ?? '',
      digest: grant.optionalText('digest') ?? '',
    },
  );
}

async function commit(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  const input = await readInput(c);
  const previewId = input.text('previewId');
  if (actionOf(w, previewId) === 'purge') needConfirmedPurge(c, input);
  await commitCleanUp(w, previewId);
  return c.json(describeJob(w, previewId), 202);
}

export const storage = new Hono<ApiEnv>()
  .get('/tolva-storage/usage', async (c) => c.json(await measureUsage(c.var.workspace)))
  .get('/tolva-storage/bots', async (c) => c.json({ bots: await listContexts(c.var.workspace) }))
  .get('/tolva-storage/jobs/:id', (c) => c.json(describeJob(c.var.workspace, c.req.param('id'))))
  .post('/tolva-storage/compact', async (c) => {
    const w = c.var.workspace;
    const botIds = (await readInput(c)).texts('botIds');
    const id = startCompacting(w, botIds, c.req.header('idempotency-key'));
    return c.json(describeJob(w, id), 202);
  })
  .post('/tolva-storage/cleanup/preview', async (c) => {
    const input = await readInput(c);
    const selection = readSelection(input.record('selection'));
    const action = input.oneOf('action', ACTIONS);
    return c.json(await previewCleanUp(c.var.workspace, action, selection));
  })
  .post('/tolva-storage/archive', commit)
  .post('/tolva-storage/cleanup/commit', commit)
  .post('/tolva-storage/trash/restore', commit);
