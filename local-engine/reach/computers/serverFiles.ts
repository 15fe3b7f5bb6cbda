import type { SFTPWrapper } from 'ssh2';
import { connected } from './connected';
import { SHARED_FOLDER } from './sharedFolder';
import type { SshServer } from './sshServers';

const KB = 1024;
const MOST_READ = 256 * KB;

export const withFiles = <Result>(
  server: SshServer,
  signal: AbortSignal,
  work: (files: SFTPWrapper) => Promise<Result>,
) =>
  connected(server, signal, async (client) => {
    const files = await promised<SFTPWrapper>((done) => client.sftp(done));
    return work(files);
  });

type Done<Result> = (error: Error | null | undefined, result: Result) => void;

export const promised = <Result>(start: (done: Done<Result>) => void): Promise<Result> =>
  new Promise((resolve, reject) => {
    start((error, result) => (error ? reject(error) : resolve(result)));
  });

/** The same for work without a result. */
export const finished = (start: (done: (error?: Error | null) => void) => void): Promise<void> =>
  promised<void>((done) => start((error) => done(error, undefined)));

/** Paths begin where the user of the server is at home. */
const fromHome = (path: string): string => path.replace(/^~(\/|$)/, '') || '.';

/** The text of a file, or what lies in a folder. */
export const readAtServer = (server: SshServer, path: string, signal: AbortSignal) =>
  withFiles(server, signal, async (files) => {
    const place = fromHome(path);
    const stats = await promised<{ size: number; isDirectory(): boolean }>((done) =>
      files.stat(place, done),
    );
    if (stats.isDirectory()) {
      const entries = await promised<{ longname: string }[]>((done) => files.readdir(place, done));
      return entries.map(({ longname }) => longname).join('\n') || 'The folder is empty.';
    }
    if (stats.size > MOST_READ) {
      throw new Error(`The file has ${Math.round(stats.size / KB)} KB: read a part by a command.`);
    }
    const content = await promised<Buffer>((done) => files.readFile(place, done));
    if (content.includes(0)) throw new Error('This is no text file.');
    return content.toString('utf8');
  });

export const writeAtServer = (
  server: SshServer,
  { path, content }: { path: string; content: string },
  signal: AbortSignal,
) =>
  withFiles(server, signal, async (files) => {
    const place = fromHome(path);
    if (place.startsWith(`${SHARED_FOLDER}/`)) {
      // It fails when the folder exists.
      await finished((done) => files.mkdir(SHARED_FOLDER, done)).catch(() => {});
    }
    await finished((done) => files.writeFile(place, content, done));
    return `${path} is written.`;
  });
