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
    // A file import that the end of the engine has interrupted is completed by choosing the file again.
    if (w.shutdownSignal.aborted) throw error;
    for (const id of createdIds) if (findBot(w, id)) await deleteBot(w, id);
    throw error;
  }
}
