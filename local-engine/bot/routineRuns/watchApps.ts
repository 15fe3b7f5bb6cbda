import { ApiError } from '../../base/http/apiError';
import { repeat } from '../../base/repeat';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import { isArchived } from '../../workspaces/bots/bots';
import {
  type AppTrigger,
  listEnabledTriggers,
  saveTriggerProblem,
  saveTriggerState,
} from '../../workspaces/routines/appTriggers';
import { getEventName, pollApp } from './appEvents';
import { startTriggeredRun } from './triggeredRuns';

const POLL_INTERVAL = 60_000;

/** Polls the app of a trigger. All new events together start a single run. */
async function pollTrigger(
  w: Workspace,
  trigger: AppTrigger,
  before: string | null,
): Promise<void> {
  const { id } = trigger;
  const result = await pollApp(w, trigger, before === null ? undefined : JSON.parse(before));
  if (w.shutdownSignal.aborted) return;
  const { events, known, problem } = result;
  if (problem !== trigger.problem) saveTriggerProblem(w, id, problem);
  const claim = () => saveTriggerState(w, id, before, known);
  if (events.length === 0) {
    claim();
    return;
  }
  const text = events.join('\n\n---\n\n');
  await startTriggeredRun(w, trigger, { name: getEventName(w, trigger), text }, claim);
}

export async function pollTriggers(engine: Engine): Promise<void> {
  for (const { trigger, accountId, known } of listEnabledTriggers(engine)) {
    const w = workspaceOf(engine, accountId);
    if (isBlocked(engine, accountId)) {
      // The next poll after the pause only records the current state, so events during the pause
      // start nothing.
      if (known !== null) saveTriggerState(w, trigger.id, known, undefined);
      continue;
    }
    if (isArchived(w, trigger.botId)) continue;
    try {
      await pollTrigger(w, trigger, known);
    } catch (error) {
      if (engine.shutdownSignal.aborted) return;
      if (error instanceof ApiError) saveTriggerProblem(w, trigger.id, error.message);
      else console.error(error);
    }
  }
}

/** Polls the connected apps for new events every minute. */
export function watchApps(engine: Engine): NodeJS.Timeout {
  let [polledAt, isPolling] = [0, false];
  // A short timer compares the clock, because long timers stop while the computer sleeps.
  return repeat(1000, async () => {
    const now = engine.clock.now();
    // The difference is absolute because the clock may have been set back.
    if (isPolling || Math.abs(now - polledAt) < POLL_INTERVAL) return;
    [polledAt, isPolling] = [now, true];
    await pollTriggers(engine).finally(() => {
      isPolling = false;
    });
  });
}
