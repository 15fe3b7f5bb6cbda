import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { newId } from '../../base/ids';
import { repeat } from '../../base/repeat';
import { isTimeZone } from '../../base/texts/timeZone';
import type { TextLine } from '../../base/texts/translatableText';
import type { Engine, Workspace } from '../../context';
import { usesPracticeScript } from '../../integrations/models/providers';
import { findBlockingCap } from '../../integrations/models/spendCaps';
import { TurnAborted } from '../../integrations/models/turnErrors';
import { isBlocked } from '../../people/accountInvites';
import { publishBot, requireBot } from '../../workspaces/bots/bots';
import {
  archiveEarlierRuns,
  changeRoutine,
  correctNextRun,
  findLastRun,
  findRunOfThread,
  holdRoutine,
  parseRun,
  pauseRoutine,
  type Routine,
  type Run,
  type RunRow,
  releaseHeldRoutines,
  requireRoutine,
  saveRun,
  scheduleNextRun,
} from '../../workspaces/routines/routines';
import { isWaitingForModel } from '../../workspaces/routines/runWaitingForModel';
import { isUsableSchedule, nextRunAfter } from '../../workspaces/routines/schedule';
import { parseAttachments } from '../../workspaces/threads/attachments';
import { guardRow } from '../../workspaces/threads/guardRow';
import { addMessage, requireMessage } from '../../workspaces/threads/messages';
import { readBranch } from '../../workspaces/threads/threadContext';
import { createThread } from '../../workspaces/threads/threads';
import { listOpenRequests } from '../../workspaces/threads/userRequests';
import { answerMessage } from '../turn/answerMessage';
import type { TurnHandler, TurnOutcome } from '../turn/turn';
import { resolveModel, usesPracticeBot } from '../turn/turnResources';

const CHECK_INTERVAL = 1000;
/**
 * A routine that was missed, for example because the computer slept, still runs if it is at most
 * this late.
 */
const MAX_DELAY = 12 * 3600_000;
/** The time that a computer gets after waking up to reconnect to its network. */
const WAKE_UP_DELAY = 20_000;
const MAX_OUTPUT_LENGTH = 4000;
/** A run that itself ends the engine must not do so at every start. */
const MAX_RESTARTS = 5;

/** Runs a routine or another trigger once, in a new thread. */
export function runRoutine(
  w: Workspace,
  { id: routineId, botId, name, prompt }: Pick<Routine, 'id' | 'botId' | 'name' | 'prompt'>,
  scheduledFor = w.clock.now(),
): Run {
  return w.db.transaction(() => {
    const settings = { automation: true };
    const { id: threadId } = createThread(w, { botId, title: name, settings });
    const queued = { id: newId(), routineId, routineName: name, botId, threadId, scheduledFor };
    const run = saveRun(w, { ...queued, status: 'queued' });
    const files = parseAttachments(w, prompt);
    const attachments = files.length > 0 ? files : undefined;
    addMessage(w, threadId, { role: 'user', text: prompt, attachments, automation: true });
    w.turns.start(w, botId, threadId, makeRunHandler(w, threadId));
    if (archiveEarlierRuns(w, routineId) > 0) publishBot(w, botId);
    return run;
  });
}

/**
 * Returns a handler that starts the run of a thread, or continues it if its model was busy when the
 * engine stopped. The steps so far are stored in the thread.
 */
export const makeRunHandler =
  (w: Workspace, threadId: string): TurnHandler =>
  (turn) => {
    const run = findRunOfThread(w, threadId);
    // The turn may have to wait for a free slot, so the run only counts as running from here.
    if (run && !isWaitingForModel(run)) {
      saveRun(w, { ...run, status: 'running', startedAt: w.clock.now() });
    }
    const [first] = readBranch(w, threadId);
    return answerMessage(first?.text ?? '', { isUnattended: true })(turn);
  };

/**
 * Queues the run of an interrupted turn again if nothing can happen twice: its bot has not yet
 * written or done anything. The practice bot also works outside of stored steps, so its runs never
 * start again. Returns whether the run was queued.
 */
export function requeueRun(w: Workspace, botId: string, threadId: string): boolean {
  const run = findRunOfThread(w, threadId);
  if (!run || !isUnfinished(run) || isWaitingForModel(run)) return false;
  const { restarts = 0 } = run;
  const hasAnswered = readBranch(w, threadId).some(({ role }) => role === 'bot');
  if (hasAnswered || restarts >= MAX_RESTARTS) return false;
  if (usesPracticeBot({ w, botId, threadId })) return false;
  saveRun(w, { ...run, status: 'queued', startedAt: undefined, restarts: restarts + 1 });
  return true;
}

/** Describes the open request of a run, and how many runs were skipped because of it. */
function describeOpenRequest(
  w: Workspace,
  { threadId, leftOut: count }: Run,
): TextLine | undefined {
  const [request] = threadId ? listOpenRequests(w, threadId) : [];
  if (!threadId || !request) return undefined;
  const { text, wording, card } = requireMessage(w, threadId, request.messageId);
  const question = wording ?? (text || card?.words?.head || card?.title || '…');
  if (!count) return question;
  const leftOut = { text: 'Runs skipped since then: {count}.', values: { count } };
  return { text: '{question}\n\n{leftOut}', values: { question, leftOut } };
}

function applyOutcome(
  w: Workspace,
  { attention: _, ...run }: Run,
  { state, text }: TurnOutcome,
): Run {
  const finishedAt = w.clock.now();
  if (state === 'stopped') return { ...run, finishedAt, status: 'cancelled' };
  if (state === 'broken') return { ...run, finishedAt, status: 'failed', error: text };
  const attention = describeOpenRequest(w, run);
  if (attention) return { ...run, status: 'waiting', attention };
  return { ...run, finishedAt, status: 'completed', output: text.slice(0, MAX_OUTPUT_LENGTH) };
}

const isUnfinished = ({ status }: Run): boolean =>
  ['queued', 'running', 'waiting'].includes(status);

/** Marks a waiting run as running again after the user's decision. */
export function resumeRun(w: Workspace, threadId: string): void {
  const run = findRunOfThread(w, threadId);
  if (run?.status === 'waiting') saveRun(w, { ...run, status: 'running', attention: undefined });
}

/** Stores the outcome of a finished turn on the run of its thread, if there is one. */
export function finishRun(w: Workspace, threadId: string, outcome: TurnOutcome): void {
  const run = findRunOfThread(w, threadId);
  if (run && isUnfinished(run)) saveRun(w, applyOutcome(w, run, outcome));
}

/**
 * Returns the last run if it is still working or waiting for the user. A routine does not run
 * again until then, so that the same question does not pile up. A run that waits for a busy model
 * is stopped instead.
 */
function findActiveRun(w: Workspace, routineId: string): Run | undefined {
  const run = findLastRun(w, routineId);
  if (!run?.threadId || !isUnfinished(run)) return undefined;
  const turn = w.turns.get(run.threadId);
  if (turn && isWaitingForModel(run)) {
    turn.failNow(new TurnAborted('The model is busy.'));
    return undefined;
  }
  return turn || listOpenRequests(w, run.threadId).length > 0 ? run : undefined;
}

function countSkippedRun(w: Workspace, run: Run): void {
  const counted = { ...run, leftOut: (run.leftOut ?? 0) + 1 };
  const attention = run.status === 'waiting' ? describeOpenRequest(w, counted) : undefined;
  saveRun(w, { ...counted, attention });
}

/**
 * Returns the latest time at which the routine should have run. Earlier missed times are dropped.
 */
function findLatestSlot({ schedule, timeZone, nextRunAt }: Routine, now: number): number {
  const first = nextRunAt ?? now;
  // The search window doubles each time, so that a year of short intervals is not walked through
  // one by one.
  for (let lookback = MAX_DELAY; ; lookback *= 2) {
    let slot = Math.max(first, now - lookback);
    const from = slot;
    let next = nextRunAfter(schedule, from, timeZone);
    while (next !== null && next <= now) {
      slot = next;
      next = nextRunAfter(schedule, next, timeZone);
    }
    if (slot > from || from === first) return slot;
  }
}

function handleDueRoutine(w: Workspace, routine: Routine): void {
  const { id, botId, name, schedule, timeZone } = routine;
  if (!isUsableSchedule(schedule) || !isTimeZone(timeZone)) {
    throw new Error(`The schedule of routine ${id} is damaged.`);
  }
  const model = resolveModel({ w, botId }, requireBot(w, botId).settings.modelSelection);
  const costsNothing = model.loan !== undefined || usesPracticeScript(w, model.choice);
  const cap = costsNothing ? undefined : findBlockingCap(w, botId, true);
  if (cap) {
    holdRoutine(w, id, cap);
    return;
  }
  const now = w.clock.now();
  const scheduledFor = findLatestSlot(routine, now);
  if (schedule.type === 'once') changeRoutine(w, id, { isEnabled: false });
  else scheduleNextRun(w, id);
  const activeRun = findActiveRun(w, id);
  if (activeRun) {
    countSkippedRun(w, activeRun);
    return;
  }
  if (now - scheduledFor <= MAX_DELAY) runRoutine(w, routine, scheduledFor);
  else {
    const missed = { routineId: id, routineName: name, botId, scheduledFor };
    saveRun(w, { ...missed, id: newId(), status: 'missed' });
  }
}

function runDueRoutines(engine: Engine): void {
  const due = engine.db.all<{ id: string; accountId: string; name: string }>(
    'SELECT id, accountId, name FROM routines WHERE isEnabled = 1 AND nextRunAt <= ?',
    engine.clock.now(),
  );
  for (const { id, accountId, name } of due) {
    const startOrSkip = (w: Workspace) => {
      const routine = requireRoutine(w, id);
      if (!isBlocked(engine, accountId)) handleDueRoutine(w, routine);
      // A revoked account skips its missed runs. A routine that is planned for a single time
      // stays due, and its user sees it after being invited again.
      else if (routine.schedule.type !== 'once') scheduleNextRun(w, id);
    };
    guardRow(
      engine,
      { accountId, automation: { id, name } },
      (w) => engine.db.transaction(() => startOrSkip(w)),
      (w) => pauseRoutine(w, id),
    );
  }
}

/**
 * Closes the runs that were interrupted for the given reason. Call it after the interrupted turns
 * were closed, because some of them continue.
 */
export function closeInterruptedRuns(engine: Engine, error: string, accountId?: string): void {
  const interrupted = engine.db.all<RunRow & { accountId: string }>(
    `SELECT * FROM runs WHERE ${jsonFieldSql('record', '$.status')} IN ('queued', 'running')
      AND accountId = ifnull(?, accountId)`,
    accountId ?? null,
  );
  for (const row of interrupted) {
    const close = (w: Workspace) => {
      const run = parseRun(row);
      // This run was resumed and is already working again.
      if (run.threadId && w.turns.get(run.threadId)) return;
      saveRun(w, { ...run, status: 'failed', error, finishedAt: w.clock.now() });
    };
    const markFailed = () => {
      const sql = "UPDATE runs SET record = json_set(record, '$.status', 'failed') WHERE id = ?";
      engine.db.run(sql, row.id);
    };
    void engine.db.retryUntilStored(() => guardRow(engine, row, close, markFailed));
  }
}

/**
 * Corrects the routines after the clock was ahead. Runs that are due stay due. Earlier versions left
 * routines without a next run when they were moved away from an archived bot.
 */
function correctNextRuns(engine: Engine): void {
  releaseHeldRoutines(engine);
  const planned = engine.db.all<{ id: string; accountId: string; name: string }>(
    `SELECT id, accountId, name FROM routines
      WHERE (isEnabled = 1 AND IFNULL(nextRunAt > ?1, TRUE)) OR EXISTS (SELECT 1 FROM runs
        WHERE accountId = routines.accountId AND routineId = routines.id AND scheduledFor > ?1)`,
    engine.clock.now(),
  );
  for (const { id, accountId, name } of planned) {
    guardRow(
      engine,
      { accountId, automation: { id, name } },
      (w) => engine.db.transaction(() => correctNextRun(w, id)),
      (w) => pauseRoutine(w, id),
    );
  }
}

/** Returns the check that starts the routines that are due. The scheduler runs it every second. */
export function createRoutineCheck(engine: Engine): () => void {
  const correct = () => void engine.db.retryUntilStored(() => correctNextRuns(engine));
  correct();
  let checkedAt = Date.now();
  let resumesAt = 0;
  return () => {
    const now = Date.now();
    if (now < checkedAt) correct();
    // Timers stop while the computer sleeps, so a gap means that it has just woken up.
    if (now - checkedAt > WAKE_UP_DELAY) resumesAt = now + WAKE_UP_DELAY;
    // If the system clock was set back, the pause would last too long, so it ends now.
    if (now < checkedAt) resumesAt = now;
    checkedAt = now;
    if (now >= resumesAt) runDueRoutines(engine);
  };
}

/** Closes the runs that the previous process left unfinished, then starts the scheduler. */
export function startRoutineScheduler(engine: Engine): NodeJS.Timeout {
  closeInterruptedRuns(engine, 'Tolva was restarted during this run.');
  return repeat(CHECK_INTERVAL, createRoutineCheck(engine));
}
