import { type ChildProcessByStdio, spawn } from 'node:child_process';
import { createRequire } from 'node:module';
import type { Readable, Writable } from 'node:stream';
import { pathToFileURL } from 'node:url';
import source from './program.js?raw';

const { resolve } = createRequire(import.meta.url);
const LONGEST_ANSWER = 64 * 1024 * 1024;

export type Cell = string | number | null;

export interface Column {
  name: string;
  type: string;
}

export interface Rows {
  columns: Column[];
  rows: Cell[][];
  hasMore: boolean;
}

interface TableFacts {
  name: string;
  columns: Column[];
  rows: number;
}

export interface Contents {
  tables: TableFacts[];
  /** The id, title, question and time of each saved result. */
  cards: Cell[][];
}

export type Step =
  | { do: 'run'; sql: string; values?: Cell[]; many?: Cell[][] | string; limit?: number }
  | { do: 'describe' }
  | { do: 'writeParquet'; table: string; path: string }
  | { do: 'restore'; before: string; keeps: boolean };

interface Job {
  /** Where the tables lie; none at first. */
  from?: string;
  /** Where they lie after a change; without it nothing can be changed. */
  to?: string;
  /** How many bytes they may take there. */
  most?: number;
  time?: number;
  steps: Step[];
}

export const NO_ROOM = 'There is no room for so much data.';

/** A sentence about the job itself, which whoever wrote the SQL can use. */
export class JobFailure extends Error {}

type Program = ChildProcessByStdio<Writable, Readable, null>;

/** One that has nothing to do waits a little for the next job: a start takes longer than most. */
let idle: Program | null = null;
let leaving: NodeJS.Timeout | undefined;

function start(): Program {
  const program = spawn(process.execPath, ['--input-type=commonjs', '-e', source], {
    // Windows starts nothing without this one; the rest of the engine's environment stays here.
    env: { SystemRoot: process.env.SystemRoot },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  // One that has ended already says why by its end.
  program.stdin.on('error', () => {});
  program.once('close', () => {
    if (idle === program) idle = null;
  });
  return program;
}

function rest(program: Program | null): void {
  idle?.stdin.end();
  idle = program;
  clearTimeout(leaving);
  if (program) leaving = setTimeout(rest, 30_000, null).unref();
}

/** Does some steps on a bot's tables in a process of their own: all of them or none. */
export function runJob({ time = 10_000, steps, ...files }: Job): Promise<unknown[]> {
  const library = resolve('libsql');
  const writer = () => pathToFileURL(resolve('hyparquet-writer')).href;
  const told = steps.map((step) =>
    step.do === 'writeParquet' ? { ...step, library: writer() } : step,
  );
  const program = idle ?? start();
  idle = null;
  return new Promise((done, fail) => {
    const pieces: Buffer[] = [];
    let size = 0;
    const end = () => {
      program.stdout.off('data', take);
      program.off('close', stop).off('error', fail);
    };
    const stop = () => {
      end();
      const isLarge = size > LONGEST_ANSWER;
      fail(
        new JobFailure(
          isLarge
            ? 'That is too much at once.'
            : 'This took too long or too much room, and was stopped.',
        ),
      );
    };
    const take = (piece: Buffer) => {
      size += piece.length;
      pieces.push(piece);
      if (size > LONGEST_ANSWER) program.kill('SIGKILL');
      else if (piece.at(-1) === 10) {
        end();
        rest(program);
        const answer = JSON.parse(Buffer.concat(pieces).toString());
        if (answer.isFull) fail(new JobFailure(NO_ROOM));
        else if (answer.error) fail(new JobFailure(answer.error));
        else done(answer.results);
      }
    };
    program.stdout.on('data', take);
    program.once('close', stop).once('error', fail);
    program.stdin.write(`${JSON.stringify({ ...files, library, time, steps: told })}\n`);
  });
}
