import { type ChildProcessByStdio, spawn } from 'node:child_process';
import { createRequire } from 'node:module';
import type { Readable, Writable } from 'node:stream';
import { pathToFileURL } from 'node:url';
import { FairQueue } from '../../base/fairQueue';
import { knownFunctions, tokens, unsafeNames } from './checkSql';
import source from './tablesProcess.js?raw';

const { resolve } = createRequire(import.meta.url);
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

interface Job {
  /** The accounts take turns, so that the jobs of one account do not delay the others. */
  accountId: string;
  /** Path of the current tables; absent if the bot has none yet. */
  from?: string;
  /** Path for the changed tables; without it the job can only read. */
  to?: string;
  /** Maximum size of the changed tables in bytes. */
  most?: number;
  time?: number;
  steps: Step[];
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
 * An idle process waits 30 s for the next job, because starting one takes longer than most jobs.
 */
let idle: TablesProcess | null = null;
let idleTimeout: NodeJS.Timeout | undefined;

function startProcess(): TablesProcess {
  const patterns = [unsafeNames, tokens, knownFunctions].map((one) => one.source);
  const args = ['--expose-gc', '--input-type=commonjs', '-e', source, ...patterns];
  const child = spawn(process.execPath, args, {
    // Windows needs this variable to start a process. The rest of the engine's environment is not
    // passed on.
    env: { SystemRoot: process.env.SystemRoot },
    stdio: ['pipe', 'pipe', 'inherit'],
    windowsHide: true,
  });
  // Writing to a process that has ended causes an error, which can be ignored: the `close` event
  // below handles the end.
  child.stdin.on('error', () => {});
  child.once('close', () => {
    if (idle === child) idle = null;
  });
  return child;
}

function keepIdle(child: TablesProcess | null): void {
  idle?.stdin.end();
  idle = child;
  clearTimeout(idleTimeout);
  if (child) idleTimeout = setTimeout(keepIdle, 30_000, null).unref();
}

/** Runs steps on a bot's tables in a separate process: all of them take effect, or none. */
export const runTablesJob = ({ accountId, ...job }: Job): Promise<unknown[]> =>
  queue.run(accountId, () => runInProcess(job));

function runInProcess({ time = 10_000, steps, ...files }: Omit<Job, 'accountId'>) {
  const library = resolve('libsql');
  const writer = () => pathToFileURL(resolve('hyparquet-writer')).href;
  const sentSteps = steps.map((step) =>
    step.do === 'writeParquet' ? { ...step, library: writer() } : step,
  );
  const child = idle ?? startProcess();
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
        keepIdle(child);
        const response = JSON.parse(Buffer.concat(chunks).toString());
        if (response.isFull) fail(new JobFailure(STORAGE_FULL));
        else if (response.error) fail(new JobFailure(response.error));
        else done(response.results);
      }
    };
    child.stdout.on('data', handleOutput);
    child.once('close', handleClose).once('error', fail);
    child.stdin.write(`${JSON.stringify({ ...files, library, time, steps: sentSteps })}\n`);
  });
}
