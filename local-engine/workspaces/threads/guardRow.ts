import {
  asPermanentError,
  asTemporaryError,
  isSystemError,
} from '../../base/database/databaseErrors';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { findRoom } from '../rooms';
import { type Incident, reportIncident } from './incidents';

interface GuardedRow {
  accountId: string;
  /** Set if the row is a routine or a trigger, which its owner knows by name. */
  automation?: { id: string; name: string };
}

/** A system error that lasts longer than this counts as the fault of its routine or trigger. */
const MAX_SYSTEM_ERROR_MS = 10 * 60_000;

/** Since when system errors have kept a routine or trigger from starting, by its id. */
const failingSince = new Map<string, number>();

/**
 * Returns true while a system error may still pass. The loop soon comes back to a routine or
 * trigger, and tries it again.
 */
function mayPass({ clock }: Engine, { automation }: GuardedRow, error: unknown): boolean {
  if (!automation || !isSystemError(error)) return false;
  const since = failingSince.get(automation.id);
  if (since === undefined) {
    failingSince.set(automation.id, clock.now());
    console.error(`“${automation.name}” could not be started and is tried again.`, error);
  }
  return since === undefined || Math.abs(clock.now() - since) < MAX_SYSTEM_ERROR_MS;
}

const describeFailure = ({ automation }: GuardedRow, isPaused: boolean): Incident =>
  automation?.name
    ? {
        cause: `paused:${automation.id}`,
        text: '**{name}** could not be started, so it is now paused under “Automations”.',
        values: { name: automation.name },
      }
    : {
        cause: 'unreadableData',
        text: 'Some of your data cannot be read, so I left it out.',
        // A row that is not paused comes up again at every start.
        ...(!isPaused && { isOnce: true }),
      };

/**
 * Does the work for one row in a loop over the rows of several accounts. If it throws, only this
 * row suffers: the error is logged, `pause` keeps the row from coming up again, and its owner
 * reads about it. A full disk, a lock or a damaged database is not the fault of a row, so these
 * errors are thrown on. Other system errors may be the fault of a row, and pause it if they last.
 */
export function guardRow<Result>(
  engine: Engine,
  row: GuardedRow,
  work: (w: Workspace) => Result,
  pause?: (w: Workspace) => void,
): Result | undefined {
  const { accountId } = row;
  const w = workspaceOf(engine, accountId);
  const finish = <Value>(value: Value): Value => {
    if (row.automation) failingSince.delete(row.automation.id);
    return value;
  };
  const handleError = (error: unknown): undefined => {
    if (asTemporaryError(error) ?? asPermanentError(error)) throw error;
    if (mayPass(engine, row, error)) return undefined;
    finish(undefined);
    if (pause) engine.db.transaction(() => pause(w));
    console.error(`A row of the account ${accountId} was skipped.`, error);
    try {
      const owner = workspaceOf(engine, findRoom(engine, accountId)?.ownerId ?? accountId);
      reportIncident(owner, describeFailure(row, pause !== undefined));
    } catch (failure) {
      // The report may need the same damaged data.
      console.error(failure);
    }
  };
  try {
    const result = work(w);
    return result instanceof Promise
      ? (result.then(finish, handleError) as Result)
      : finish(result);
  } catch (error) {
    return handleError(error);
  }
}
