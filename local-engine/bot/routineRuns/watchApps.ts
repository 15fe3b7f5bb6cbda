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
  forgetTriggerState,
  parseTrigger,
  pauseTrigger,
  saveTriggerProblem,
  saveTriggerState,
  type TriggerRow,
} from '../../workspaces/routines/appTriggers';
import { guardRow } from '../../workspaces/threads/guardRow';
import { reportIncident } from '../../workspaces/threads/incidents';
import { getEventName, listAccounts, pollApp, requireAppEvent } from './appEvents';
import { startTriggeredRun } from './triggeredRuns';

const POLL_INTERVAL = 60_000;

/** An outage usually ends by itself, but after a refused sign-in the user has to act. */
const reportRefusal = (w: Workspace, name: string) =>
  reportIncident(w, {
    cause: `refused:${name}`,
    text: 'The sign-in to **{name}** is no longer accepted, so your bots see nothing new there.\n\nYou can connect it again under “Apps”.',
    values: { name },
  });

/**
 * Polls one account of a trigger's app. All its new events together start a single run. Returns the
 * problem, if there is one.
 */
async function pollAccount(
  w: Workspace,
  trigger: AppTrigger,
  account: string,
  before: unknown,
): Promise<string> {
  const { events, known, problem, refusedBy = [] } = await pollApp(w, trigger, [account], before);
  if (w.shutdownSignal.aborted) return problem;
  for (const name of refusedBy) w.db.attempt(() => reportRefusal(w, name));
  const claim = () => known !== undefined && saveTriggerState(w, trigger.id, before, known);
  if (events.length === 0) claim();
  else {
    const text = events.join('\n\n---\n\n');
    await startTriggeredRun(w, trigger, { name: getEventName(w, trigger), text }, claim);
  }
  return problem;
}

/**
 * Polls all accounts of a trigger's app at the same time, so that one that hangs delays only its
 * own events. An account that is still being polled is left out.
 */
async function pollTrigger(
  w: Workspace,
  trigger: AppTrigger,
  before: string | null,
  polled: Set<string>,
): Promise<void> {
  const { id } = trigger;
  requireAppEvent(w, trigger);
  const known = before === null ? undefined : JSON.parse(before);
  const accounts = listAccounts(w, trigger);
  const free = accounts.filter((account) => !polled.has(`${id} ${account}`));
  const poll = async (account: string) => {
    polled.add(`${id} ${account}`);
    try {
      return await pollAccount(w, trigger, account, known);
    } finally {
      polled.delete(`${id} ${account}`);
    }
  };
  const problem = (await Promise.all(free.map(poll))).findLast(Boolean) ?? '';
  // The stored problem may be that of an account that was left out.
  const isKnown = problem !== '' || free.length === accounts.length;
  if (isKnown && problem !== trigger.problem && !w.shutdownSignal.aborted)
    saveTriggerProblem(w, id, problem);
}

async function pollOrSkip(w: Workspace, row: TriggerRow, polled: Set<string>): Promise<void> {
  const { id, botId, known } = row;
  if (isBlocked(w, w.accountId)) {
    // Events during the pause start nothing.
    if (known !== null) forgetTriggerState(w, id);
    return;
  }
  if (isArchived(w, botId)) return;
  try {
    await pollTrigger(w, parseTrigger(row), known, polled);
  } catch (error) {
    if (w.shutdownSignal.aborted) return;
    if (error instanceof ApiError) saveTriggerProblem(w, id, error.message);
    // The next poll finds the same events again.
    else if (asTemporaryError(error)) console.error(error);
    else throw error;
  }
}

/** Polls all triggers at the same time. `polled` holds what is still being polled. */
export async function pollTriggers(engine: Engine, polled = new Set<string>()): Promise<void> {
  const rows = engine.db.all<TriggerRow>('SELECT * FROM appTriggers WHERE isEnabled = 1');
  const poll = (row: TriggerRow) => {
    const { id, accountId, record } = row;
    const automation = { id, name: getText(readRecord(record), 'name') };
    const pause = (w: Workspace) => pauseTrigger(w, id);
    return guardRow(engine, { accountId, automation }, (w) => pollOrSkip(w, row, polled), pause);
  };
  await Promise.all(rows.map(poll));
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
