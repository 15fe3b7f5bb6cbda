import { asTemporaryError } from '../../base/database/databaseErrors';
import { readRecord } from '../../base/database/readRecord';
import { ApiError } from '../../base/http/apiError';
import { getText } from '../../base/http/input';
import { repeat } from '../../base/repeat';
import type { Engine, Workspace } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import { isArchived } from '../../workspaces/bots/bots';
import {
  type AppTrigger,
  parseTrigger,
  pauseTrigger,
  saveTriggerProblem,
  saveTriggerState,
  type TriggerRow,
} from '../../workspaces/routines/appTriggers';
import { guardRow } from '../../workspaces/threads/guardRow';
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

async function pollOrSkip(w: Workspace, row: TriggerRow): Promise<void> {
  const { id, botId, known } = row;
  if (isBlocked(w, w.accountId)) {
    // The next poll after the pause only records the current state, so events during the pause
    // start nothing.
    if (known !== null) saveTriggerState(w, id, known, undefined);
    return;
  }
  if (isArchived(w, botId)) return;
  try {
    await pollTrigger(w, parseTrigger(row), known);
  } catch (error) {
    if (w.shutdownSignal.aborted) return;
    if (error instanceof ApiError) saveTriggerProblem(w, id, error.message);
    // The next poll finds the same events again.
    else if (asTemporaryError(error)) console.error(error);
    else throw error;
  }
}

export async function pollTriggers(engine: Engine): Promise<void> {
  const rows = engine.db.all<TriggerRow>('SELECT * FROM appTriggers WHERE isEnabled = 1');
  for (const row of rows) {
    const { id, accountId, record } = row;
    const automation = { id, name: getText(readRecord(record), 'name') };
    const pause = (w: Workspace) => pauseTrigger(w, id);
    await guardRow(engine, { accountId, automation }, (w) => pollOrSkip(w, row), pause);
    if (engine.shutdownSignal.aborted) return;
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
