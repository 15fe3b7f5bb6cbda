import { basename, dirname } from 'node:path/posix';
import type { FileEntryWithStats, SFTPWrapper, Stats, WriteFileOptions } from 'ssh2';
import { newId } from '../../base/ids';
import {
  type Disk,
  newDraftPath,
  readSmallFile,
  SHARED_FOLDER,
  saveAtomically,
} from './sharedFolder';
import { withSshConnection } from './sshConnection';
import type { SshServer } from './sshServers';

const KB = 1024;
const MAX_FILE_BYTES = 256 * KB;
/** Enough for about 100,000 files. */
const MAX_LIST_BYTES = 32 * KB * KB;
/** What an entry of a folder takes in memory beside its names. */
const ENTRY_BYTES = 200;
/** Status codes of the SFTP protocol. */
const END_OF_LIST = 1;
const PERMISSION_DENIED = 3;
const FAILURE = 4;

export const withSftp = <Result>(
  server: SshServer,
  signal: AbortSignal,
  work: (files: SFTPWrapper) => Promise<Result>,
) =>
  withSshConnection(server, signal, async (client) => {
    const files = await toPromise<SFTPWrapper>((done) => client.sftp(done));
    return work(files);
  });

type Callback<Result> = (error: Error | null | undefined, result: Result) => void;

export const toPromise = <Result>(start: (done: Callback<Result>) => void): Promise<Result> =>
  new Promise((resolve, reject) => {
    start((error, result) => (error ? reject(error) : resolve(result)));
  });

export const toVoidPromise = (
  start: (done: (error?: Error | null) => void) => void,
): Promise<void> => toPromise<void>((done) => start((error) => done(error, undefined)));

async function writeFile(
  files: SFTPWrapper,
  path: string,
  content: Uint8Array,
  options: WriteFileOptions = {},
): Promise<void> {
  try {
    await toVoidPromise((done) => files.writeFile(path, Buffer.from(content), options, done));
  } catch (error) {
    // SFTP has no status code for a full disk.
    if ((error as { code?: unknown }).code !== FAILURE) throw error;
    throw new Error('The server could not store the file. Its disk may be full.');
  }
}

export const fileChanges = (files: SFTPWrapper): Pick<Disk, 'write' | 'rename' | 'remove'> => ({
  write: (path, content) => writeFile(files, path, content, { flag: 'wx' }),
  rename: (path, newPath) => toVoidPromise((done) => files.rename(path, newPath, done)),
  remove: (path) => toVoidPromise((done) => files.unlink(path, done)),
});

/** Relative paths begin in the user's home folder. */
const toHomeRelative = (path: string): string => path.replace(/^~(\/|$)/, '') || '.';

const succeeds = (work: Promise<void>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );

/**
 * Replaces a file by a complete draft. Some servers cannot do that in one step: there the old
 * file is renamed first, to a name that its owner can recognise if anything fails.
 */
async function replaceByDraft(files: SFTPWrapper, draft: string, path: string): Promise<void> {
  if (await succeeds(toVoidPromise((done) => files.ext_openssh_rename(draft, path, done)))) return;
  const backup = `${path}.before-${newId()}`;
  const move = (from: string, to: string) => toVoidPromise((done) => files.rename(from, to, done));
  await move(path, backup);
  try {
    await move(draft, path);
  } catch (error) {
    await move(backup, path);
    throw error;
  }
  // The new file is already in place, so an error here does not matter.
  await toVoidPromise((done) => files.unlink(backup, done)).catch(() => {});
}

export async function replaceServerFile(
  files: SFTPWrapper,
  path: string,
  content: Uint8Array,
): Promise<void> {
  // A read-only file must not be replaced, although its folder would allow it.
  const file = await toPromise<Buffer>((done) => files.open(path, 'r+', done));
  await toVoidPromise((done) => files.close(file, done));
  const { mode, uid, gid } = await toPromise<Stats>((done) => files.stat(path, done));
  const draft = newDraftPath(dirname(path));
  try {
    await writeFile(files, draft, content, { flag: 'wx', mode: 0o600 });
    const hasOwner = await succeeds(toVoidPromise((done) => files.chown(draft, uid, gid, done)));
    const draftStats = await toPromise<Stats>((done) => files.stat(draft, done));
    // If the file could not get the old group, it gets no group permissions: they would apply to
    // another group.
    const modeMask = hasOwner || draftStats.gid === gid ? 0o7777 : 0o7707;
    await toVoidPromise((done) => files.chmod(draft, mode & modeMask, done)).catch(() => {});
    await replaceByDraft(files, draft, path);
  } catch (error) {
    await toVoidPromise((done) => files.unlink(draft, done)).catch(() => {});
    throw error;
  }
}

/** Lists a folder in the pieces that the server sends. Throws if there are too many of them. */
export async function listServerFolder(
  files: SFTPWrapper,
  path: string,
): Promise<FileEntryWithStats[]> {
  const folder = await toPromise<Buffer>((done) => files.opendir(path, done));
  const entries: FileEntryWithStats[] = [];
  let size = 0;
  try {
    while (size < MAX_LIST_BYTES) {
      const piece = await toPromise<FileEntryWithStats[]>((done) => files.readdir(folder, done));
      // Empty pieces count too, because they could also go on without end.
      size += ENTRY_BYTES;
      for (const entry of piece) {
        size += ENTRY_BYTES + entry.filename.length + entry.longname.length;
        entries.push(entry);
      }
    }
  } catch (error) {
    if ((error as { code?: unknown }).code === END_OF_LIST) return entries;
    throw error;
  } finally {
    files.close(folder, () => {});
  }
  throw new Error('The folder has too many files to list them all.');
}

/** The connection may end before the server has confirmed that the file is closed, which harms nothing. */
export const streamServerFile = (files: SFTPWrapper, path: string) =>
  files.createReadStream(path).on('error', () => {});

export const readServerFile = (server: SshServer, path: string, signal: AbortSignal) =>
  withSftp(server, signal, async (files) => {
    const filePath = toHomeRelative(path);
    const stats = await toPromise<{ size: number; isDirectory(): boolean }>((done) =>
      files.stat(filePath, done),
    );
    if (stats.isDirectory()) {
      const entries = await listServerFolder(files, filePath);
      return entries.map(({ longname }) => longname).join('\n') || 'The folder is empty.';
    }
    if (stats.size > MAX_FILE_BYTES) {
      throw new Error(
        `The file is ${Math.round(stats.size / KB)} KB: read a part of it with a command.`,
      );
    }
    const content = await readSmallFile(streamServerFile(files, filePath), MAX_FILE_BYTES);
    if (content.includes(0)) throw new Error('This is not a text file.');
    return content.toString('utf8');
  });

export const writeServerFile = (
  server: SshServer,
  { path, content }: { path: string; content: string },
  signal: AbortSignal,
) =>
  withSftp(server, signal, async (files) => {
    const filePath = toHomeRelative(path);
    if (filePath.startsWith(`${SHARED_FOLDER}/`)) {
      // An error usually means that the folder exists already.
      await toVoidPromise((done) => files.mkdir(SHARED_FOLDER, done)).catch(() => {});
    }
    const realPath = await toPromise<string>((done) => files.realpath(filePath, done)).catch(
      () => filePath,
    );
    const stats = await toPromise<Stats>((done) => files.stat(realPath, done)).catch(() => null);
    const bytes = Buffer.from(content);
    if (!stats) {
      const name = basename(realPath);
      await saveAtomically(fileChanges(files), dirname(realPath), bytes, async () => name);
    } else if (stats.isFile()) {
      await replaceServerFile(files, realPath, bytes).catch((error) => {
        if (error.code !== PERMISSION_DENIED) throw error;
        // Some users may change the file but not create a draft beside it. The file is then
        // overwritten directly.
        return writeFile(files, realPath, bytes);
      });
    } else if (stats.isDirectory()) throw new Error(`${path} is a folder.`);
    else await writeFile(files, realPath, bytes);
    return `${path} is written.`;
  });
