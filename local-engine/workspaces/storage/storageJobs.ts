import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { CleanUpSelection } from './cleanUpCandidates';

const DAY = 24 * 3600_000;

type State = 'preview' | 'running' | 'completed' | 'partial' | 'failed';

/**
 * The request and the result of a clean-up. It contains no file names, because those of deleted
 * files must not be stored.
 */
export interface JobRecord {
  action: string;
  selection?: CleanUpSelection;
  /** Hash of the items that the preview has shown. */
  digest?: string;
  bytes?: number;
  /** Idempotency key of the request: if the client repeats it, no second job starts. */
  key?: string;
  errors?: { code: string; id?: string }[];
}

export interface StorageJob {
  id: string;
  state: State;
  createdAt: number;
  record: JobRecord;
}

/** Progress of the running jobs, from 0 to 1. */
const progress = new Map<string, number>();

type Row = Omit<StorageJob, 'record'> & { record: string };
const readJob = (row: Row): StorageJob => ({ ...row, record: JSON.parse(row.record) });

const columns = 'SELECT id, state, createdAt, record FROM storageJobs WHERE accountId = ?';

export function findJob({ db, accountId }: Workspace, id: string): StorageJob | undefined {
  const row = db.first<Row>(`${columns} AND id = ?`, accountId, id);
  return row && readJob(row);
}

export function findJobByKey({ db, accountId }: Workspace, key: string): StorageJob | undefined {
  const row = db.first<Row>(`${columns} AND record ->> 'key' = ?`, accountId, key);
  return row && readJob(row);
}

export function addJob(w: Workspace, state: State, record: JobRecord): StorageJob {
  const [id, now] = [newId(), w.clock.now()];
  // Deletes old jobs, except permanent deletions, because the index of the archive lists them.
  w.db.run(
    `DELETE FROM storageJobs WHERE accountId = ? AND (state = 'preview' AND createdAt < ?
      OR createdAt < ? AND record ->> 'action' <> 'purge')`,
    w.accountId,
    now - DAY,
    now - 30 * DAY,
  );
  w.db.run(
    'INSERT INTO storageJobs (id, accountId, state, createdAt, record) VALUES (?, ?, ?, ?, ?)',
    id,
    w.accountId,
    state,
    now,
    JSON.stringify(record),
  );
  return { id, state, createdAt: now, record };
}

export function updateJob(
  { db }: Workspace,
  job: StorageJob,
  state: State,
  change: Partial<JobRecord> = {},
) {
  const record = JSON.stringify({ ...job.record, ...change });
  db.run('UPDATE storageJobs SET state = ?, record = ? WHERE id = ?', state, record, job.id);
  db.afterCommit(() => progress.delete(job.id));
}

export const setProgress = (id: string, done: number): void => void progress.set(id, done);

export function describeJob(w: Workspace, id: string) {
  const job = findJob(w, id);
  if (!job || job.state === 'preview') throw notFound('job');
  const { state, record } = job;
  const done = state === 'running' ? (progress.get(id) ?? 0) : 1;
  const isKnown = state === 'running' || state === 'completed';
  return { jobId: id, state, progress: isKnown ? done : null, errors: record.errors ?? [] };
}
