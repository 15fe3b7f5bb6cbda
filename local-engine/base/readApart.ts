import { spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';

/** What a reader of `foreignReader.ts` is given, and for how long it may work on it. */
interface Reading {
  as: 'office' | 'pdf' | 'letter' | 'table' | 'backup';
  content: Uint8Array | string;
  within?: number;
}

/** What somebody has sent takes more time or room than it may, or has ended its reader. */
export class Unreadable extends Error {
  constructor() {
    super('This takes too much time or memory to read.');
  }
}

/** Each may fill its share of the memory. */
const AT_ONCE = 2;
const USUAL_TIME = 30_000;

/** Lets a few work at a time; the others wait for their turn. */
function makeQueue() {
  let working = 0;
  const waiting: (() => void)[] = [];
  return async <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (working >= AT_ONCE) await new Promise<void>((resolve) => waiting.push(resolve));
    else working += 1;
    try {
      return await work();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else working -= 1;
    }
  };
}

/** A backup of many years keeps no letter waiting. */
const [inTurn, inLongTurn] = [makeQueue(), makeQueue()];

/** Reads what strangers have written in a process of its own, which ends when it takes too long or too
 * much room. Others are answered meanwhile. Empty when it holds no text. */
export const readApart = (
  program: string,
  { as, content, within = USUAL_TIME }: Reading,
): Promise<string> =>
  (within > USUAL_TIME ? inLongTurn : inTurn)(async () => {
    const reader = spawn(process.execPath, [program, as, String(within)], {
      // Windows starts nothing without this one; the rest of the engine's environment stays here.
      env: { SystemRoot: process.env.SystemRoot },
      stdio: ['pipe', 'pipe', 'ignore'],
    });
    const ended = new Promise<number | null>((resolve, reject) => {
      reader.once('close', resolve).once('error', reject);
    });
    // One that has ended already says why by its end.
    reader.stdin.on('error', () => {});
    reader.stdin.end(content);
    const [code, read] = await Promise.all([ended, buffer(reader.stdout)]);
    if (code !== 0) throw new Unreadable();
    return read.toString('utf8');
  });
