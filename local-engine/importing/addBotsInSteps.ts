import { runInSteps } from '../base/database/runInSteps';
import { deleteBot } from '../bot/manage/deleteBot';
import type { Workspace } from '../context';
import { findBot } from '../workspaces/bots/bots';

/**
 * Adds imported bots in small steps. If one step fails, the bots in `createdIds` are deleted: some
 * of an import is of no use, and the next attempt would add its bots again.
 */
export async function addBotsInSteps(
  w: Workspace,
  addBots: (createdIds: string[]) => Generator<void>,
): Promise<void> {
  const createdIds: string[] = [];
  try {
    await runInSteps(w.db, addBots(createdIds));
  } catch (error) {
    // The database is closed already.
    if (w.shutdownSignal.aborted) throw error;
    for (const id of createdIds) if (findBot(w, id)) await deleteBot(w, id);
    throw error;
  }
}
