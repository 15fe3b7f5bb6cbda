import { readField } from '../../base/database/readField';
import { newId } from '../../base/ids';
import { repeat } from '../../base/repeat';
import type { Line } from '../../base/words/wording';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { findBot, publishBot } from '../../homes/bots/bots';
import {
  archiveEarlierRuns,
  changeRoutine,
  findLastRun,
  findRoutine,
  findRunOfThread,
  holdRoutine,
  planNextRun,
  type Routine,
  type Run,
  releaseHeldRoutines,
  saveRun,
} from '../../homes/routines/routines';
import { nextRunAfter } from '../../homes/routines/schedule';
import { waitsForModel } from '../../homes/routines/waitingRun';
import { attachmentsIn } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import { addMessage, findMessage } from '../../homes/threads/messages';
import { openRequests } from '../../homes/threads/requests';
import { createThread } from '../../homes/threads/threads';
import { isShut } from '../../people/invitations';
import { BrokeOff } from '../../reach/models/brokeOff';
import { isPractice } from '../../reach/models/providers';
import { findStoppingCap } from '../../reach/models/spendCaps';
import { modelFor } from '../turn/means';
import { answerTo } from '../turn/reply';
import type { Outcome, Script } from '../turn/turn';

const LOOK_EVERY = 1000;
/** A slot that was slept through is made up for within half a day. */
const MAX_LATE = 12 * 3600_000;
/** How long a computer that has just woken up may need to find its network. */
const WAKING = 20_000;
const MAX_OUTPUT = 4000;

/** Runs a routine, or what else wakes a bot, once in a thread of its own. */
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
    const files = attachmentsIn(w, prompt);
    const attachments = files.length > 0 ? files : undefined;
    addMessage(w, threadId, { role: 'user', text: prompt, attachments, automation: true });
    // It may have to wait until others have finished.
    const script: Script = (turn) => {
      saveRun(w, { ...run, status: 'running', startedAt: w.clock.now() });
      return answerTo(prompt, { isUnattended: true })(turn);
    };
    w.turns.begin(w, botId, threadId, script);
    if (archiveEarlierRuns(w, routineId) > 0) publishBot(w, botId);
    return run;
  });
}

/** Lets a run ask its model again that was busy when the engine ended. The steps before stand there. */
export const goOnWith = (w: Workspace, threadId: string): Script => {
  const [first] = readBranch(w, threadId);
  return answerTo(first?.text ?? '', { isUnattended: true });
};

/** What a run waits for, in words, and what has not begun because of that. */
function attentionOf(w: Workspace, { threadId, leftOut: count }: Run): Line | undefined {
  const [request] = threadId ? openRequests(w, threadId) : [];
  if (!threadId || !request) return undefined;
  const { text, wording, card } = findMessage(w, threadId, request.messageId);
  const question = wording ?? (text || card?.words?.head || card?.title || '…');
  if (!count) return question;
  const leftOut = { text: 'Runs left out since then: {count}.', values: { count } };
  return { text: '{question}\n\n{leftOut}', values: { question, leftOut } };
}

function endOf(w: Workspace, { attention: _, ...run }: Run, { state, text }: Outcome): Run {
  const finishedAt = w.clock.now();
  if (state === 'stopped') return { ...run, finishedAt, status: 'cancelled' };
  if (state === 'broken') return { ...run, finishedAt, status: 'failed', error: text };
  const attention = attentionOf(w, run);
  if (attention) return { ...run, status: 'waiting', attention };
  return { ...run, finishedAt, status: 'completed', output: text.slice(0, MAX_OUTPUT) };
}

const isOpen = ({ status }: Run): boolean => ['queued', 'running', 'waiting'].includes(status);

/** A run that has asked for something works again once the user has decided. */
export function resumeRun(w: Workspace, threadId: string): void {
  const run = findRunOfThread(w, threadId);
  if (run?.status === 'waiting') saveRun(w, { ...run, status: 'running', attention: undefined });
}

/** Notes on the run of a thread, if it has one, what came of the turn that has just ended there. */
export function finishRun(w: Workspace, threadId: string, outcome: Outcome): void {
  const run = findRunOfThread(w, threadId);
  if (run && isOpen(run)) saveRun(w, endOf(w, run, outcome));
}

/** The last run, if it still works or waits for a decision. Until then there is no other one, or a
 * morning would begin with forty equal questions. One that still waits for its model gives way. */
function findAtWork(w: Workspace, routineId: string): Run | undefined {
  const run = findLastRun(w, routineId);
  if (!run?.threadId || !isOpen(run)) return undefined;
  const turn = w.turns.of(run.threadId);
  if (turn && waitsForModel(run)) {
    turn.breakNow(new BrokeOff('The model is busy.'));
    return undefined;
  }
  return turn || openRequests(w, run.threadId).length > 0 ? run : undefined;
}

function countLeftOut(w: Workspace, run: Run): void {
  const counted = { ...run, leftOut: (run.leftOut ?? 0) + 1 };
  const attention = run.status === 'waiting' ? attentionOf(w, counted) : undefined;
  saveRun(w, { ...counted, attention });
}

/** The latest moment at which the routine should have run: of all that were slept through it counts
 * alone. */
function findSlot({ schedule, timeZone, nextRunAt }: Routine, now: number): number {
  const first = nextRunAt ?? now;
  // From ever further back, so that a year of short intervals is not gone through one by one.
  for (let back = MAX_LATE; ; back *= 2) {
    let slot = Math.max(first, now - back);
    const from = slot;
    let next = nextRunAfter(schedule, from, timeZone);
    while (next !== null && next <= now) {
      slot = next;
      next = nextRunAfter(schedule, next, timeZone);
    }
    if (slot > from || from === first) return slot;
  }
}

function takeTurn(w: Workspace, routine: Routine): void {
  const { id, botId, name, schedule } = routine;
  const model = modelFor({ w, botId }, findBot(w, botId).settings.modelSelection);
  const costsNothing = model.loan !== undefined || isPractice(w, model.choice);
  const cap = costsNothing ? undefined : findStoppingCap(w, botId, true);
  if (cap) {
    holdRoutine(w, id, cap);
    return;
  }
  const now = w.clock.now();
  const scheduledFor = findSlot(routine, now);
  if (schedule.type === 'once') changeRoutine(w, id, { isEnabled: false });
  else planNextRun(w, id);
  const atWork = findAtWork(w, id);
  if (atWork) {
    countLeftOut(w, atWork);
    return;
  }
  if (now - scheduledFor <= MAX_LATE) runRoutine(w, routine, scheduledFor);
  else {
    const missed = { routineId: id, routineName: name, botId, scheduledFor };
    saveRun(w, { ...missed, id: newId(), status: 'missed' });
  }
}

function runDue(engine: Engine): void {
  const due = engine.db.all<{ id: string; accountId: string }>(
    'SELECT id, accountId FROM routines WHERE isEnabled = 1 AND nextRunAt <= ?',
    engine.clock.now(),
  );
  for (const { id, accountId } of due) {
    const w = workspaceOf(engine, accountId);
    engine.db.transaction(() => {
      const routine = findRoutine(w, id);
      if (!isShut(engine, accountId)) takeTurn(w, routine);
      // Whoever is invited again finds no pile of missed runs, but hears of what was planned for once.
      else if (routine.schedule.type !== 'once') planNextRun(w, id);
    });
  }
}

/** Closes the runs that an earlier process left behind, then watches the clock. */
export function startRoutines(engine: Engine): NodeJS.Timeout {
  const left = engine.db.all<{ accountId: string; record: string }>(
    `SELECT accountId, record FROM runs
      WHERE ${readField('record', '$.status')} IN ('queued', 'running')`,
  );
  for (const { accountId, record } of left) {
    const run: Run = JSON.parse(record);
    // What the user had allowed goes on by itself.
    if (run.threadId && engine.turns.of(run.threadId)) continue;
    const error = 'The engine was started again during this run.';
    const finishedAt = engine.clock.now();
    const failed = { ...run, status: 'failed', error, finishedAt } as const;
    void engine.db.insist(() => saveRun(workspaceOf(engine, accountId), failed));
  }
  void engine.db.insist(() => releaseHeldRoutines(engine));
  let lookedAt = Date.now();
  let beginsAt = 0;
  return repeat(LOOK_EVERY, () => {
    const now = Date.now();
    // Timers stand still while the computer sleeps.
    if (now - lookedAt > WAKING) beginsAt = now + WAKING;
    // Somebody has set the clock back.
    if (now < lookedAt) beginsAt = now;
    lookedAt = now;
    if (now >= beginsAt) runDue(engine);
  });
}
