/*
 * Offers the steps of an import as POST routes: discovering bots, moving one, syncing it again,
 * activating it, and doing the same kind of discovery and transfer for a vault. The handlers read
 * their arguments from the body and answer with the result of a function of `importing/kova`,
 * which does the work.
 */
import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { activateMovedBot, readSchedulePauses } from '../importing/kova/cutover';
import { discoverBots } from '../importing/kova/discoverBots';
import { moveBot, syncMovedBot } from '../importing/kova/moveBots';
import { discoverVault, transferVault } from '../importing/kova/moveVault';

/**
 * The folder is optional, so a request without `source_dir` is not refused here, and the import
 * functions receive a string either way.
 */
const getSourceFolder = (input: Input): string =>
  input.optionalText('source_dir', { max: 1024 }) ?? '';
const readSourceFolder = async (c: Context) => getSourceFolder(await readInput(c));

/**
 * Routes that import bots from the predecessor of Tolva, whose data is on this computer. The
 * preview is one of the routes in `migration.ts`.
 */
export const predecessor = new Hono<ApiEnv>()
  .post('/tolva-migration/openkova/discover', async (c) =>
    c.json(await discoverBots(c.var.workspace, await readSourceFolder(c))),
  )
  .post('/tolva-migration/apply', async (c) => {
    const input = await readInput(c);
    // Maps the field names of the body to those that `moveBot` expects. Only `migration_id` gets a
    // limit of its own.
    const move = {
      migrationId: input.text('migration_id', { max: 8000 }),
      botId: input.text('target_bot_id'),
      sourceId: input.text('source_agent_id'),
      toggles: input.record('passport_toggles').fields,
    };
    return c.json(await moveBot(c.var.workspace, move));
  })
  .post('/tolva-migration/sync-incremental', async (c) => {
    // Two values come from this body, so it is read once and `getSourceFolder` works on the same
    // input.
    const input = await readInput(c);
    return c.json(
      await syncMovedBot(c.var.workspace, input.text('bot_id'), getSourceFolder(input)),
    );
  })
  .post('/tolva-migration/openkova/cutover-status', async (c) =>
    c.json(await readSchedulePauses(c.var.workspace, await readSourceFolder(c))),
  )
  .post('/tolva-migration/shadow-activate', async (c) =>
    c.json(activateMovedBot(c.var.workspace, await readInput(c))),
  )
  .post('/tolva-migration/vault/discover', async (c) =>
    c.json(await discoverVault(c.var.workspace, await readSourceFolder(c))),
  )
  .post('/tolva-migration/vault/transfer', async (c) =>
    c.json(await transferVault(c.var.workspace, await readInput(c))),
  );
