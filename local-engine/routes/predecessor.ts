/*
 * Connects the import routes to the functions that do the work. Each handler reads the request
 * body, takes out the fields it needs, passes them on with the caller's workspace and answers with
 * the result as JSON.
 */
import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { activateMoved, readPauses } from '../importing/predecessor/cutover';
import { discoverBots } from '../importing/predecessor/discover';
import { moveBot, syncMoved } from '../importing/predecessor/moveBots';
import { discoverVault, transferVault } from '../importing/predecessor/moveVault';

/**
 * A missing folder becomes the empty string, so the functions behind these routes receive a string
 * in either case.
 */
const folderIn = (input: Input): string => input.optionalText('source_dir', { max: 1024 }) ?? '';
const readFolder = async (c: Context) => folderIn(await readInput(c));

/** The way from the predecessor app, whose data lies on this computer. What would move is asked for
 * where all imports are reviewed. */
export const predecessor = new Hono<ApiEnv>()
  .post('/tolva-migration/openkova/discover', async (c) =>
    c.json(await discoverBots(c.var.workspace, await readFolder(c))),
  )
  .post('/tolva-migration/apply', async (c) => {
    const input = await readInput(c);
    // Translates the field names of the request into those that moveBot expects. Only the fields
    // of the passport_toggles record are passed on, without the Input object around them.
    const move = {
      migrationId: input.text('migration_id', { max: 8000 }),
      botId: input.text('target_bot_id'),
      sourceId: input.text('source_agent_id'),
      toggles: input.record('passport_toggles').fields,
    };
    return c.json(await moveBot(c.var.workspace, move));
  })
  .post('/tolva-migration/sync-incremental', async (c) => {
    // Both the bot and the folder come from this one input, which is why folderIn is used here and
    // not readFolder.
    const input = await readInput(c);
    return c.json(await syncMoved(c.var.workspace, input.text('bot_id'), folderIn(input)));
  })
  .post('/tolva-migration/openkova/cutover-status', async (c) =>
    c.json(await readPauses(c.var.workspace, await readFolder(c))),
  )
  .post('/tolva-migration/shadow-activate', async (c) =>
    c.json(activateMoved(c.var.workspace, await readInput(c))),
  )
  .post('/tolva-migration/vault/discover', async (c) =>
    c.json(await discoverVault(c.var.workspace, await readFolder(c))),
  )
  .post('/tolva-migration/vault/transfer', async (c) =>
    c.json(await transferVault(c.var.workspace, await readInput(c))),
  );
