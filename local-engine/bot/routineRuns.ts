/*
 * Runs routines, either on demand or when their slot comes, and keeps a record of each run up to
 * its end. startRoutines first settles what an earlier process left, then lets runDue look for due
 * slots of all accounts. runRoutine saves the run as queued and then running, and the end of the
 * turn decides the final state through endOf. A run that waits for a decision stays open until
 * finishWaitingRun closes it.
 */
import { type Engine, type Workspace, workspaceOf } from '../context';
import { newId } from '../ids';
import { addMessage } from '../workspace/messages';
import { openRequests } from '../workspace/requests';
import {
  changeRoutine,
  findRoutine,
  findRunOfThread,
  type Routine,
  type Run,
  saveRun,
} from '../workspace/routines';
import { createThread } from '../workspace/threads';
import { answerTo } from './reply';
import type { Outcome } from './turn';

/**
 * In milliseconds; a slot can therefore start about a second after its time.
 */
const LOOK_EVERY = 1000;
/** A slot that was missed by more than this, because the engine was off, is not made up for. */
const MAX_LATE = 10 * 60_000;

/** Runs a routine once, in a thread of its own. */
export function runRoutine(w: Workspace, routine: Routine, scheduledFor = w.clock.now()): Run {
  const { id: routineId, botId, name, prompt } = routine;
  const queued = { id: newId(), routineId, routineName: name, botId, scheduledFor };
  return w.db.transaction(() => {
    const first = saveRun(w, { ...queued, status: 'queued' });
    const { id: threadId } = createThread(w, {
      botId,
      title: name,
      settings: { automation: true },
    });
    // The prompt has to be in the thread before the turn begins, since a model's answer is given
    // only the turn and not the text.
    addMessage(w, threadId, { role: 'user', text: prompt, automation: true });
    const script = answerTo(prompt, { isUnattended: true });
    const turn = w.turns.begin(w, botId, threadId, script);
    const running = { ...first, threadId, startedAt: w.clock.now() };
    saveRun(w, { ...running, status: 'running' });
    // A promise callback cannot run before the current synchronous code is through, so the end is
    // saved after the running state even if the turn finishes at once.
    void turn.done.then((outcome) => saveRun(w, endOf(w, running, outcome)));
    // The caller gets the queued record, not the running one; later states reach it through the
    // saved run.
    return first;
  });
}

function endOf(w: Workspace, run: Run, { state, text }: Outcome): Run {
  const finishedAt = w.clock.now();
  if (state === 'stopped') return { ...run, finishedAt, status: 'cancelled' };
  if (state === 'broken') return { ...run, finishedAt, status: 'failed', error: text };
  // A turn that ended normally may still have left a request open. Such a run gets no finishedAt,
  // because it is not over.
  const isWaiting = run.threadId !== undefined && openRequests(w, run.threadId).length > 0;
  if (isWaiting) return { ...run, status: 'waiting', attention: text };
  return { ...run, finishedAt, status: 'completed', output: text };
}

/** A run that asked for something ends with the turn that follows the user's decision. */
export function finishWaitingRun(w: Workspace, threadId: string, outcome: Outcome): void {
  const run = findRunOfThread(w, threadId);
  // Other states are left alone: the first turn of a run is already closed by runRoutine. If the
  // new turn asks again, endOf keeps the run waiting.
  if (run?.status === 'waiting') saveRun(w, endOf(w, run, outcome));
}

interface DueRow {
  id: string;
  accountId: string;
  nextRunAt: number;
}

function runDue(engine: Engine): void {
  const now = engine.clock.now();
  const due = engine.db.all<DueRow>(
    'SELECT id, accountId, nextRunAt FROM routines WHERE isEnabled = 1 AND nextRunAt <= ?',
    now,
  );
  for (const { id, accountId, nextRunAt } of due) {
    const w = workspaceOf(engine, accountId);
    const routine = findRoutine(w, id);
    // Using up the slot and recording its run belong together; if one fails, neither is kept.
    // runRoutine opens its own transaction inside this one, so db.transaction must allow nesting.
    engine.db.transaction(() => {
      // A routine for a single time is switched off and so drops out of the query. For the others
      // this relies on changeRoutine to move nextRunAt on, or the same slot would be due again a
      // second later.
      changeRoutine(w, id, { isEnabled: routine.schedule.type !== 'once' });
      // Exactly ten minutes late still runs, one millisecond more is recorded as missed. Either
      // way the run carries the slot's time, not the present one.
      if (now - nextRunAt <= MAX_LATE) runRoutine(w, routine, nextRunAt);
      else saveRun(w, { ...missed(routine), scheduledFor: nextRunAt });
    });
  }
}

/**
 * The 0 only satisfies the type; runDue replaces it with the slot. There is no thread, because
 * nothing was started.
 */
const missed = ({ id: routineId, name: routineName, botId }: Routine): Run => ({
  id: newId(),
  routineId,
  routineName,
  botId,
  status: 'missed',
  scheduledFor: 0,
});

/** Closes the runs that an earlier process left behind, then watches the clock. */
export function startRoutines(engine: Engine): NodeJS.Timeout {
  // Waiting runs are left out, as a decision can still finish them. Call this before any run
  // starts in this process, since the query cannot tell a live run from an abandoned one.
  const left = engine.db.all<{ accountId: string; record: string }>(
    "SELECT accountId, record FROM runs WHERE record ->> '$.status' IN ('queued', 'running')",
  );
  for (const { accountId, record } of left) {
    const error = 'The engine was started again during this run.';
    const run: Run = { ...JSON.parse(record), status: 'failed', error };
    saveRun(workspaceOf(engine, accountId), { ...run, finishedAt: engine.clock.now() });
  }
  // unref lets the process exit although the timer is still set; the returned timer is there for
  // stopping it sooner.
  return setInterval(() => runDue(engine), LOOK_EVERY).unref();
}
