import type { Workspace } from '../../context';
import { isShut } from '../../people/invitations';
import { findRunOfThread, listRoutines, type Run, saveRun } from './routines';

/** How long a run waits for its model that no other one follows. */
const MOST = 24 * 3600_000;

/** A run that has begun and is in the queue again waits for its model. */
export const waitsForModel = ({ status, startedAt }: Run): boolean =>
  status === 'queued' && startedAt !== undefined;

/** Notes that the run of a thread, if it has one, waits for its model or goes on. */
export function noteWaiting(w: Workspace, threadId: string, isWaiting: boolean): void {
  const run = findRunOfThread(w, threadId);
  if (isWaiting && run?.status === 'running') {
    saveRun(w, { ...run, status: 'queued', attention: 'The model is busy.' });
  } else if (!isWaiting && run?.status === 'queued') {
    saveRun(w, { ...run, status: 'running', attention: undefined });
  }
}

/** Whether the run of a thread may still wait: until the next one takes its place. */
export function mayWait(w: Workspace, threadId: string): boolean {
  const run = findRunOfThread(w, threadId);
  if (!run) return false;
  const now = w.clock.now();
  const next = listRoutines(w).find(({ id }) => id === run.routineId)?.nextRunAt;
  return next ? now < next : now - run.scheduledFor < MOST;
}

/** Whether the run of a thread goes on after the engine was started again. */
export function goesOn(w: Workspace, threadId: string): boolean {
  const run = findRunOfThread(w, threadId);
  if (!run || isShut(w, w.accountId)) return false;
  return waitsForModel(run) && mayWait(w, threadId);
}
