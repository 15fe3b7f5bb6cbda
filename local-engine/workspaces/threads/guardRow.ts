import { asPermanentError, asTemporaryError } from '../../base/database/databaseErrors';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { findRoom } from '../rooms';
import { type Incident, reportIncident } from './incidents';

interface GuardedRow {
  accountId: string;
  /** Set if the row is a routine or a trigger, which its owner knows by name. */
  automation?: { id: string; name: string };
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
 * errors are thrown on.
 */
export function guardRow<Result>(
  engine: Engine,
  row: GuardedRow,
  work: (w: Workspace) => Result,
  pause?: (w: Workspace) => void,
): Result | undefined {
  const { accountId } = row;
  const w = workspaceOf(engine, accountId);
  const handleError = (error: unknown): undefined => {
    if (asTemporaryError(error) ?? asPermanentError(error)) throw error;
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
    return result instanceof Promise ? (result.catch(handleError) as Result) : result;
  } catch (error) {
    return handleError(error);
  }
}
