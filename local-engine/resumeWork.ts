import { join } from 'node:path';
import { asStartFailure } from './base/startFailure';
import { watchMutations } from './bot/approvals/confirmMutation';
import { getStricterApprovalsSince } from './bot/approvals/earlierRuns';
import { watchOwnerRequests } from './bot/approvals/watchOwnerRequests';
import { watchRevokedAccounts } from './bot/routineRuns/revokedAccounts';
import { startRoutineScheduler } from './bot/routineRuns/routineScheduler';
import { watchApps } from './bot/routineRuns/watchApps';
import type { Engine } from './context';
import { reportInterruptedImports } from './importing/reportInterruptedImports';
import { chargeInterruptedRequests } from './sharing/lentBudget';
import { watchLoans } from './sharing/watchLoans';
import { announceOldRequests } from './showcase/listingRequests';
import { deleteUnusedFiles } from './workspaces/files/deleteUnusedFiles';
import { mergeFactNotes } from './workspaces/memory/mergeFactNotes';
import { reconcileSetAsideItems } from './workspaces/storage/setAsideItems';
import { deleteHiddenThreads } from './workspaces/threads/threads';

function resume(engine: Engine): void {
  const { db, folder, turns, shutdownSignal } = engine;
  db.attempt(() =>
    db.transaction(() => {
      // Some threads may belong to a bot whose permanent deletion was interrupted.
      if (deleteHiddenThreads(engine) > 0) engine.eraser.start();
    }),
  );
  try {
    reconcileSetAsideItems(engine);
  } catch (error) {
    // The engine must start even if deleted or archived files could not be moved to their
    // folders.
    console.error(error);
  }
  void db.retryUntilStored(() => chargeInterruptedRequests(engine));
  db.attempt(() => getStricterApprovalsSince(engine));
  db.attempt(() => announceOldRequests(engine));
  turns.recover(engine);
  db.attempt(() => mergeFactNotes(engine));
  db.attempt(() => reportInterruptedImports(engine));
  const timers = [
    startRoutineScheduler(engine),
    watchMutations(engine),
    watchApps(engine),
    watchLoans(engine),
    watchOwnerRequests(engine),
    watchRevokedAccounts(engine),
  ];
  shutdownSignal.addEventListener('abort', () => timers.forEach(clearInterval));
  deleteUnusedFiles(engine, join(folder.path, 'files')).catch((error) => {
    if (!shutdownSignal.aborted) console.error(error);
  });
}

/**
 * Resumes the work of the last process. Called once the engine has its port: a start that fails
 * without one must not use up what waits.
 */
export function resumeWork(engine: Engine): void {
  try {
    resume(engine);
  } catch (error) {
    throw asStartFailure(error, engine.folder.path);
  }
}
