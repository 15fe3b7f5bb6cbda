import { spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import { FairQueue } from './fairQueue';

/** What a reader of `foreignReader.ts` is given, and for how long it may work on it. */
interface Reading {
  as: 'office' | 'pdf' | 'letter' | 'table' | 'backup';
  /** For whom: nobody waits for all that somebody else has brought. */
  accountId: string;
  content: Uint8Array | string;
  within?: number;
}

/** What somebody has sent takes more time or room than it may, or has ended its reader. */
export class Unreadable extends Error {
  constructor() {
    super('This takes too much time or memory to read.');
  }
}

const USUAL_TIME = 30_000;

/** A backup of many years keeps no letter waiting. */
const [inTurn, inLongTurn] = [new FairQueue(), new FairQueue()];

/** Reads what strangers have written in a process of its own, which ends when it takes too long or too
 * much room. Others are answered meanwhile. Empty when it holds no text. */
export const readApart = (
  program: string,
  { as, accountId, content, within = USUAL_TIME }: Reading,
): Promise<string> =>
  (within > USUAL_TIME ? inLongTurn : inTurn).run(accountId, async () => {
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
