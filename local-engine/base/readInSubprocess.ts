import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { FairQueue } from './fairQueue';

/** The content that `fileReaderProcess.ts` has to read, and the time limit in milliseconds. */
interface ReadRequest {
  as: 'office' | 'pdf' | 'inbox' | 'table' | 'backup' | 'team';
  /** The accounts take turns, so that the files of one account do not delay the others. */
  accountId: string;
  content: Uint8Array | string;
  within?: number;
}

/** The content needs too much time or memory, or has crashed its reader. */
export class UnreadableError extends Error {
  /** @param output What the subprocess wrote before it was stopped. */
  constructor(readonly output = '') {
    super('This takes too much time or memory to read.');
  }
}

const DEFAULT_TIMEOUT_MS = 30_000;

/**
 * Long reads have their own queue, so that a large backup does not delay small files. Inboxes have
 * another one with more slots, because these subprocesses mostly wait for mail servers.
 */
const [shortReads, longReads, inboxes] = [new FairQueue(), new FairQueue(), new FairQueue(4)];

function chooseQueue({ as, within = DEFAULT_TIMEOUT_MS }: ReadRequest): FairQueue {
  if (as === 'inbox') return inboxes;
  return within > DEFAULT_TIMEOUT_MS ? longReads : shortReads;
}

/** With these, the owner of this computer decides which certificates and versions of TLS to accept. */
const tlsOptions = `${process.env.NODE_OPTIONS} ${process.execArgv.join(' ')}`.match(
  /--(use-\w+-ca|tls-(min|max)-\S+|tls-\S+=\S+)/g,
);
const { NODE_EXTRA_CA_CERTS, NODE_USE_SYSTEM_CA, SSL_CERT_DIR, SSL_CERT_FILE } = process.env;
const tlsVariables = { NODE_EXTRA_CA_CERTS, NODE_USE_SYSTEM_CA, SSL_CERT_DIR, SSL_CERT_FILE };

/**
 * Reads untrusted content in a subprocess that is stopped at a limit of time or memory. The
 * engine stays responsive. Returns an empty string if the content holds no text.
 */
export const readInSubprocess = (program: string, request: ReadRequest): Promise<string> =>
  chooseQueue(request).run(request.accountId, async () => {
    const { as, content, within = DEFAULT_TIMEOUT_MS } = request;
    const subprocess = spawn(process.execPath, [...(tlsOptions ?? []), program, as, `${within}`], {
      // Windows cannot start a process without `SystemRoot`. The subprocess gets no other
      // variable of the engine that could be secret.
      env: { SystemRoot: process.env.SystemRoot, ...tlsVariables },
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
    if (code !== 0) throw new UnreadableError(read);
    return read;
  });
