import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { FairQueue } from '../../base/fairQueue';

const MAX_RESULT_BYTES = 64 * 1024 * 1024;

export type Cell = string | number | null;

export interface Column {
  name: string;
  type: string;
}

export interface QueryResult {
  columns: Column[];
  rows: Cell[][];
  hasMore: boolean;
}

interface TableInfo {
  name: string;
  columns: Column[];
  rows: number;
}

export interface TablesContents {
  tables: TableInfo[];
  /** Id, title, SQL and time of each saved result. */
  cards: Cell[][];
}

export type Step =
  | { do: 'run'; sql: string; values?: Cell[]; many?: string; limit?: number }
  | { do: 'describe' }
  | { do: 'writeParquet'; table: string; path: string }
  | { do: 'restore'; before: string; keeps: boolean };

/** What `tablesProcess.ts` gets as a line of JSON. */
export interface TablesRequest {
  /** Path of the current tables; absent if the bot has none yet. */
  from?: string;
  /** Path for the changed tables; without it the job can only read. */
  to?: string;
  /** Maximum size of the changed tables in bytes. */
  most?: number;
  time?: number;
  steps: Step[];
}

interface Job extends TablesRequest {
  /** The accounts take turns, so that the jobs of one account do not delay the others. */
  accountId: string;
}

export const STORAGE_FULL = 'There is no room for that much data.';

/**
 * An error in the job itself, such as invalid SQL. The bot or user who wrote the SQL gets its
 * message.
 */
export class JobFailure extends Error {}

const queue = new FairQueue();

type TablesProcess = ChildProcessByStdio<Writable, Readable, null>;

/**
 * An idle process waits 30 s for the next job of the same account, because starting one takes longer
 * than most jobs. Whatever a hostile file may have done to it, no other account gets its answers.
 */
let idle: { child: TablesProcess; accountId: string } | null = null;
let idleTimeout: NodeJS.Timeout | undefined;

function startProcess(program: string): TablesProcess {
  const child = spawn(process.execPath, [program], {
    // Windows needs this variable to start a process. The rest of the engine's environment is not
    // passed on.
    env: { SystemRoot: process.env.SystemRoot },
    // Its errors can hold what others have written.
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  // Writing to a process that has ended causes an error, which can be ignored: the `close` event
  // below handles the end.
  child.stdin.on('error', () => {});
  child.once('close', () => {
    if (idle?.child === child) idle = null;
  });
  return child;
}

function keepIdle(next: typeof idle): void {
  idle?.child.stdin.end();
  idle = next;
  clearTimeout(idleTimeout);
  if (next) idleTimeout = setTimeout(keepIdle, 30_000, null).unref();
}

/** Runs steps on a bot's tables in a separate process: all of them take effect, or none. */
export const runTablesJob = (program: string, job: Job): Promise<unknown[]> =>
  queue.run(job.accountId, () => runInProcess(program, job));

function runInProcess(program: string, { accountId, time = 10_000, ...files }: Job) {
  if (idle?.accountId !== accountId) keepIdle(null);
  const child = idle?.child ?? startProcess(program);
  idle = null;
  return new Promise<unknown[]>((done, fail) => {
    const chunks: Buffer[] = [];
    let size = 0;
    const removeListeners = () => {
      child.stdout.off('data', handleOutput);
      child.off('close', handleClose).off('error', fail);
    };
    const handleClose = () => {
      removeListeners();
      const isLarge = size > MAX_RESULT_BYTES;
      fail(
        new JobFailure(
          isLarge
            ? 'That is too much at once.'
            : 'This took too long or too much room, and was stopped.',
        ),
      );
    };
    const handleOutput = (chunk: Buffer) => {
      size += chunk.length;
      chunks.push(chunk);
      if (size > MAX_RESULT_BYTES) child.kill('SIGKILL');
      else if (chunk.at(-1) === 10) {
        removeListeners();
        keepIdle({ child, accountId });
        const response = JSON.parse(Buffer.concat(chunks).toString());
        if (response.isFull) fail(new JobFailure(STORAGE_FULL));
        else if (response.error) fail(new JobFailure(response.error));
        else done(response.results);
      }
    };
    child.stdout.on('data', handleOutput);
    child.once('close', handleClose).once('error', fail);
    const request: TablesRequest = { ...files, time };
    child.stdin.write(`${JSON.stringify(request)}\n`);
  });
}
