/*
 * Reads and writes files on a user's server over SFTP and answers with text. Both exported
 * functions run inside `withFiles`, which opens an SFTP session on the connection it is handed.
 * Callbacks are turned into promises, so a failing step rejects the whole call.
 */
import type { SFTPWrapper } from 'ssh2';
import { connected } from './connected';
import type { SshServer } from './sshServers';

const KB = 1024;
const MOST_READ = 256 * KB;

const withFiles = <Result>(
  server: SshServer,
  signal: AbortSignal,
  work: (files: SFTPWrapper) => Promise<Result>,
) =>
  connected(server, signal, async (client) => {
    const files = await promised<SFTPWrapper>((done) => client.sftp(done));
    return work(files);
  });

type Done<Result> = (error: Error | null | undefined, result: Result) => void;

const promised = <Result>(start: (done: Done<Result>) => void): Promise<Result> =>
  new Promise((resolve, reject) => {
    start((error, result) => (error ? reject(error) : resolve(result)));
  });

/** Paths begin where the user of the server is at home. */
const fromHome = (path: string): string => path.replace(/^~(\/|$)/, '') || '.';

/** The text of a file, or what lies in a folder. */
export const readAtServer = (server: SshServer, path: string, signal: AbortSignal) =>
  withFiles(server, signal, async (files) => {
    // “~/notes/a.txt” becomes “notes/a.txt” and “~” becomes “.”, while “~bob/a.txt” stays as it
    // is.
    const place = fromHome(path);
    const stats = await promised<{ size: number; isDirectory(): boolean }>((done) =>
      files.stat(place, done),
    );
    if (stats.isDirectory()) {
      const entries = await promised<{ longname: string }[]>((done) => files.readdir(place, done));
      return entries.map(({ longname }) => longname).join('\n') || 'The folder is empty.';
    }
    // Checked before reading, so that a huge file is never loaded. Exactly 262144 bytes still
    // pass.
    if (stats.size > MOST_READ) {
      throw new Error(`The file has ${Math.round(stats.size / KB)} KB: read a part by a command.`);
    }
    const content = await promised<Buffer>((done) => files.readFile(place, done));
    // A zero byte is taken as the sign of a binary file. Text in UTF-16 is usually refused by this
    // too.
    if (content.includes(0)) throw new Error('This is no text file.');
    return content.toString('utf8');
  });

export const writeAtServer = (
  server: SshServer,
  { path, content }: { path: string; content: string },
  signal: AbortSignal,
) =>
  withFiles(server, signal, async (files) => {
    // The callback of `writeFile` brings only an error, so the missing result is passed on by
    // hand. A file that exists is replaced as a whole.
    await promised<void>((done) =>
      files.writeFile(fromHome(path), content, (error) => done(error, undefined)),
    );
    return `${path} is written.`;
  });
