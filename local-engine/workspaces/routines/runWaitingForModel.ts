import type { Workspace } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import { findRunOfThread, listRoutines, type Run, saveRun } from './routines';

/** How long a run waits for its model if the routine has no next run. */
const MAX_WAIT = 24 * 3600_000;

/** A queued run that has already started waits for its model. */
export const isWaitingForModel = ({ status, startedAt }: Run): boolean =>
  status === 'queued' && startedAt !== undefined;

/**
 * Stores whether the run of a thread waits for its model. Does nothing if the thread belongs to
 * no run.
 */
export function setWaitingForModel(w: Workspace, threadId: string, isWaiting: boolean): void {
  const run = findRunOfThread(w, threadId);
  if (isWaiting && run?.status === 'running') {
    saveRun(w, { ...run, status: 'queued', attention: 'The model is busy.' });
  } else if (!isWaiting && run?.status === 'queued') {
    saveRun(w, { ...run, status: 'running', attention: undefined });
  }
}

/** A run may wait for its model until the next run of the routine replaces it. */
export function canKeepWaitingForModel(w: Workspace, threadId: string): boolean {
  const run = findRunOfThread(w, threadId);
  if (!run) return false;
  const now = w.clock.now();
  const next = listRoutines(w).find(({ id }) => id === run.routineId)?.nextRunAt;
  return next ? now < next : now - run.scheduledFor < MAX_WAIT;
}

export function canResumeAfterRestart(w: Workspace, threadId: string): boolean {
  const run = findRunOfThread(w, threadId);
  if (!run || isBlocked(w, w.accountId)) return false;
  return isWaitingForModel(run) && canKeepWaitingForModel(w, threadId);
}
