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
import { reportIncident } from '../../workspaces/threads/incidents';
import { getEventName, pollApp } from './appEvents';
import { startTriggeredRun } from './triggeredRuns';

const POLL_INTERVAL = 60_000;

/** An outage usually ends by itself, but after a refused sign-in the user has to act. */
const reportRefusal = (w: Workspace, name: string) =>
  reportIncident(w, {
    cause: `refused:${name}`,
    text: 'The sign-in to **{name}** is no longer accepted, so your bots see nothing new there.\n\nYou can connect it again under “Apps”.',
    values: { name },
  });

/** Polls the app of a trigger. All new events together start a single run. */
async function pollTrigger(
  w: Workspace,
  trigger: AppTrigger,
  before: string | null,
): Promise<void> {
  const { id } = trigger;
  const result = await pollApp(w, trigger, before === null ? undefined : JSON.parse(before));
  if (w.shutdownSignal.aborted) return;
  const { events, known, problem, refusedBy = [] } = result;
  for (const name of refusedBy) w.db.attempt(() => reportRefusal(w, name));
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

/**
 * Polls all triggers at the same time, so that a slow service delays only its own events. A trigger
 * that is still being polled is left out.
 */
export async function pollTriggers(engine: Engine, polled = new Set<string>()): Promise<void> {
  const rows = engine.db.all<TriggerRow>('SELECT * FROM appTriggers WHERE isEnabled = 1');
  const poll = async (row: TriggerRow) => {
    const { id, accountId, record } = row;
    const automation = { id, name: getText(readRecord(record), 'name') };
    const pause = (w: Workspace) => pauseTrigger(w, id);
    polled.add(id);
    try {
      await guardRow(engine, { accountId, automation }, (w) => pollOrSkip(w, row), pause);
    } finally {
      polled.delete(id);
    }
  };
  await Promise.all(rows.filter(({ id }) => !polled.has(id)).map(poll));
}

/** Polls the connected apps for new events every minute. */
export function watchApps(engine: Engine): NodeJS.Timeout {
  const polled = new Set<string>();
  let polledAt = 0;
  // A short timer compares the clock, because long timers stop while the computer sleeps.
  return repeat(1000, async () => {
    const now = engine.clock.now();
    // The difference is absolute because the clock may have been set back.
    if (Math.abs(now - polledAt) < POLL_INTERVAL) return;
    polledAt = now;
    await pollTriggers(engine, polled);
  });
}
