import { dirname } from 'node:path/posix';
import type { SFTPWrapper, Stats } from 'ssh2';
import { newId } from '../../base/ids';
import { connected } from './connected';
import { draftIn, SHARED_FOLDER } from './sharedFolder';
import type { SshServer } from './sshServers';

const KB = 1024;
const MOST_READ = 256 * KB;
/** By its number in the protocol. */
const PERMISSION_DENIED = 3;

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

const succeeds = (work: Promise<void>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );

/** Puts a finished draft in the place of a file. Few servers cannot do that at once: there the file waits
 * under a name beside it, in which its owner would know it again. */
async function takePlace(files: SFTPWrapper, draft: string, path: string): Promise<void> {
  if (await succeeds(finished((done) => files.ext_openssh_rename(draft, path, done)))) return;
  const aside = `${path}.before-${newId()}`;
  const move = (from: string, to: string) => finished((done) => files.rename(from, to, done));
  await move(path, aside);
  try {
    await move(draft, path);
  } catch (error) {
    await move(aside, path);
    throw error;
  }
  // The new one is in its place already.
  await finished((done) => files.unlink(aside, done)).catch(() => {});
}

/** Puts other content into a file that exists, and keeps its rights. */
export async function replaceAtServer(
  files: SFTPWrapper,
  path: string,
  content: Uint8Array,
): Promise<void> {
  // Its folder would allow another file in the place of one that nobody may change.
  const file = await promised<Buffer>((done) => files.open(path, 'r+', done));
  await finished((done) => files.close(file, done));
  const { mode, uid, gid } = await promised<Stats>((done) => files.stat(path, done));
  const draft = draftIn(dirname(path));
  try {
    const asDraft = { flag: 'wx', mode: 0o600 };
    await finished((done) => files.writeFile(draft, Buffer.from(content), asDraft, done));
    const hasOwner = await succeeds(finished((done) => files.chown(draft, uid, gid, done)));
    const own = await promised<Stats>((done) => files.stat(draft, done));
    // What one group may do is not for another.
    const rights = hasOwner || own.gid === gid ? 0o7777 : 0o7707;
    await finished((done) => files.chmod(draft, mode & rights, done)).catch(() => {});
    await takePlace(files, draft, path);
  } catch (error) {
    await finished((done) => files.unlink(draft, done)).catch(() => {});
    throw error;
  }
}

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
    const known = await promised<string>((done) => files.realpath(place, done)).catch(() => place);
    const stats = await promised<Stats>((done) => files.stat(known, done)).catch(() => null);
    const write = () => finished((done) => files.writeFile(place, content, done));
    if (!stats?.isFile()) await write();
    else {
      await replaceAtServer(files, known, Buffer.from(content)).catch((error) => {
        if (error.code !== PERMISSION_DENIED) throw error;
        // Some may change a file, and make none beside it.
        return write();
      });
    }
    return `${path} is written.`;
  });
