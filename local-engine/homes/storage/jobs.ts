import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { Selection } from './candidates';

const DAY = 24 * 3600_000;

type State = 'preview' | 'running' | 'completed' | 'partial' | 'failed';

/** What was asked for and what came of it. It names nothing: what was deleted must not stand here. */
export interface JobRecord {
  action: string;
  selection?: Selection;
  /** What the preview has shown. */
  digest?: string;
  bytes?: number;
  /** With which key the page has asked, so that a repeated request begins nothing again. */
  key?: string;
  errors?: { code: string; id?: string }[];
}

export interface Job {
  id: string;
  state: State;
  createdAt: number;
  record: JobRecord;
}

/** How far the running jobs are, from 0 to 1. */
const progress = new Map<string, number>();

type Row = Omit<Job, 'record'> & { record: string };
const readJob = (row: Row): Job => ({ ...row, record: JSON.parse(row.record) });

const columns = 'SELECT id, state, createdAt, record FROM storageJobs WHERE accountId = ?';

export function lookUpJob({ db, accountId }: Workspace, id: string): Job | undefined {
  const row = db.first<Row>(`${columns} AND id = ?`, accountId, id);
  return row && readJob(row);
}

export function findJobByKey({ db, accountId }: Workspace, key: string): Job | undefined {
  const row = db.first<Row>(`${columns} AND record ->> 'key' = ?`, accountId, key);
  return row && readJob(row);
}

export function addJob(w: Workspace, state: State, record: JobRecord): Job {
  const [id, now] = [newId(), w.clock.now()];
  // What was deleted for ever stays in the index of the archive.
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

/** Gives a job its next state. */
export function moveJob(
  { db }: Workspace,
  job: Job,
  state: State,
  change: Partial<JobRecord> = {},
) {
  const record = JSON.stringify({ ...job.record, ...change });
  db.run('UPDATE storageJobs SET state = ?, record = ? WHERE id = ?', state, record, job.id);
  db.afterCommit(() => progress.delete(job.id));
}

export const noteProgress = (id: string, done: number): void => void progress.set(id, done);

export function describeJob(w: Workspace, id: string) {
  const job = lookUpJob(w, id);
  if (!job || job.state === 'preview') throw notFound('job');
  const { state, record } = job;
  const done = state === 'running' ? (progress.get(id) ?? 0) : 1;
  const isKnown = state === 'running' || state === 'completed';
  return { jobId: id, state, progress: isKnown ? done : null, errors: record.errors ?? [] };
}
