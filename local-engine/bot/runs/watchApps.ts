import { Refusal } from '../../base/http/refusal';
import { repeat } from '../../base/repeat';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { isArchived } from '../../homes/bots/bots';
import {
  type AppTrigger,
  listWatching,
  moveOn,
  noteProblem,
} from '../../homes/routines/appTriggers';
import { isShut } from '../../people/invitations';
import { lookAtApp, nameOfEvent } from './appEvents';
import { startHookRun } from './hookRuns';

const LOOK_EVERY = 60_000;

/** Looks once for what a trigger waits for. All that is new wakes the bot together. */
async function follow(w: Workspace, trigger: AppTrigger, before: string | null): Promise<void> {
  const { id } = trigger;
  const look = await lookAtApp(w, trigger, before === null ? undefined : JSON.parse(before));
  if (w.ending.aborted) return;
  const { happened, known, problem } = look;
  if (problem !== trigger.problem) noteProblem(w, id, problem);
  const isFirst = () => moveOn(w, id, before, known);
  if (happened.length === 0) {
    isFirst();
    return;
  }
  const text = happened.join('\n\n---\n\n');
  await startHookRun(w, trigger, { name: nameOfEvent(w, trigger), text }, isFirst);
}

export async function lookAround(engine: Engine): Promise<void> {
  for (const { trigger, accountId, known } of listWatching(engine)) {
    const w = workspaceOf(engine, accountId);
    if (isShut(engine, accountId)) {
      // After a pause the first look only finds out where things stand.
      if (known !== null) moveOn(w, trigger.id, known, undefined);
      continue;
    }
    if (isArchived(w, trigger.botId)) continue;
    try {
      await follow(w, trigger, known);
    } catch (error) {
      if (engine.ending.aborted) return;
      if (error instanceof Refusal) noteProblem(w, trigger.id, error.message);
      else console.error(error);
    }
  }
}

/** Asks the connected apps again and again whether something has happened. */
export function watchApps(engine: Engine): NodeJS.Timeout {
  let [lookedAt, isLooking] = [0, false];
  // Timers stand still while a computer sleeps; its clock does not.
  return repeat(1000, async () => {
    const now = engine.clock.now();
    // The clock may have been set back since.
    if (isLooking || Math.abs(now - lookedAt) < LOOK_EVERY) return;
    [lookedAt, isLooking] = [now, true];
    await lookAround(engine).finally(() => {
      isLooking = false;
    });
  });
}
