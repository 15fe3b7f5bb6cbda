import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { FairQueue } from './fairQueue';

/** The content that `fileReaderProcess.ts` has to read, and the time limit in milliseconds. */
interface ReadRequest {
  as: 'office' | 'pdf' | 'email' | 'table' | 'backup' | 'team';
  /** The accounts take turns, so that the files of one account do not delay the others. */
  accountId: string;
  content: Uint8Array | string;
  within?: number;
}

/** The content needs too much time or memory, or has crashed its reader. */
export class UnreadableError extends Error {
  constructor() {
    super('This takes too much time or memory to read.');
  }
}

const DEFAULT_TIMEOUT_MS = 30_000;

/** Long reads have their own queue, so that a large backup does not delay mail. */
const [shortReads, longReads] = [new FairQueue(), new FairQueue()];

/**
 * Reads untrusted content in a subprocess that is stopped at a limit of time or memory. The
 * engine stays responsive. Returns an empty string if the content holds no text.
 */
export const readInSubprocess = (
  program: string,
  { as, accountId, content, within = DEFAULT_TIMEOUT_MS }: ReadRequest,
): Promise<string> =>
  (within > DEFAULT_TIMEOUT_MS ? longReads : shortReads).run(accountId, async () => {
    const subprocess = spawn(process.execPath, [program, as, String(within)], {
      // Windows cannot start a process without `SystemRoot`. The subprocess gets no other
      // variable of the engine.
      env: { SystemRoot: process.env.SystemRoot },
      stdio: ['pipe', 'pipe', 'ignore'],
      windowsHide: true,
    });
    const ended = new Promise<number | null>((resolve, reject) => {
      subprocess.once('close', resolve).once('error', reject);
    });
    // Writing to a subprocess that has ended fails. Its exit code already reports the problem.
    subprocess.stdin.on('error', () => {});
    subprocess.stdin.end(content);
    // Decodes each piece when it arrives. Decoding a long text at once would block the engine.
    const [code, read] = await Promise.all([ended, text(subprocess.stdout)]);
    if (code !== 0) throw new UnreadableError();
    return read;
  });
