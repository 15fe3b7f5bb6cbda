import { createReadStream } from 'node:fs';
import {
  access,
  constants,
  type FileHandle,
  link,
  lstat,
  mkdir,
  open,
  readdir,
  readlink,
  realpath,
  rename,
  rm,
  unlink,
  writeFile,
} from 'node:fs/promises';
import paths, { basename, dirname, join } from 'node:path';
import type { Workspace } from '../../context';
import { type Disk, type DiskEntry, getKind, newDraftPath, SHARED_FOLDER } from './sharedFolder';
import type { SimulatedComputer } from './simulatedComputers';

const isMissing = ({ code }: NodeJS.ErrnoException) => code === 'ENOENT' || code === 'ENOTDIR';

const nullIfMissing = (error: Error): null => {
  if (isMissing(error)) return null;
  throw error;
};

async function readEntry(path: string): Promise<DiskEntry> {
  const stats = await lstat(path);
  const { size, mtimeMs } = stats;
  return { name: basename(path), kind: getKind(stats), size, modifiedAt: mtimeMs };
}

/** Copies owner, group and mode of the file at `path` to `file`. */
async function copyPermissions(file: FileHandle, path: string): Promise<void> {
  const { mode, uid, gid } = await lstat(path);
  const hasGroup = await file.chown(-1, gid).then(
    () => true,
    () => false,
  );
  // Only root can change the owner, and some file systems have no permissions.
  await file.chown(uid, -1).catch(() => {});
  // If the file could not get the old group, it gets no group permissions: they would apply to
  // another group.
  await file.chmod(mode & (hasGroup ? 0o7777 : 0o7707)).catch(() => {});
}

async function replaceFile(path: string, content: Uint8Array): Promise<void> {
  // A read-only file must not be replaced, although its folder would allow it.
  await access(path, constants.W_OK);
  const draft = newDraftPath(dirname(path));
  try {
    const file = await open(draft, 'wx', 0o600);
    try {
      await file.writeFile(content);
      await copyPermissions(file, path);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(draft, path);
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {});
    throw error;
  }
}

/** Error codes of exFAT and many network drives. */
const isLinkUnsupported = ({ code = '' }: NodeJS.ErrnoException): boolean =>
  /^(EPERM|ENOTSUP|EOPNOTSUPP|ENOSYS|EMLINK)$/.test(code);

/**
 * Creates a hard link with the new name first. This fails if the name is taken, so no file is
 * overwritten.
 */
async function moveFile(path: string, newPath: string): Promise<void> {
  const isLinked = await link(path, newPath).then(
    () => true,
    (error: Error) => {
      if (isLinkUnsupported(error)) return false;
      throw error;
    },
  );
  if (isLinked) return unlink(path);
  await writeFile(newPath, '', { flag: 'wx' });
  try {
    await rename(path, newPath);
  } catch (error) {
    await rm(newPath, { force: true });
    throw error;
  }
}

export const localDisk = (root: string): Disk => ({
  paths,
  root,
  resolve: (path) => realpath(path).catch(nullIfMissing),
  readLink: (path) => readlink(path),
  stat: readEntry,
  async list(path) {
    const names = await readdir(path);
    // A file can disappear in between, and a lost network folder cannot be read.
    const entries = names.map((name) => readEntry(join(path, name)).catch(() => null));
    return (await Promise.all(entries)).filter((entry) => entry !== null);
  },
  makeFolder: async (path) => void (await mkdir(path, { recursive: true, mode: 0o700 })),
  read: (path) => createReadStream(path),
  write: (path, content) => writeFile(path, content, { flag: 'wx' }),
  replace: replaceFile,
  rename: moveFile,
  remove: (path) => rm(path, { force: true }),
});

/** Returns the disk of a simulated computer, which is a folder in the engine's data folder. */
export const simulatedDisk = (
  { settings }: Workspace,
  { accountId, computerId }: Pick<SimulatedComputer, 'accountId' | 'computerId'>,
): Disk => localDisk(join(settings.dataFolder, 'computers', accountId, computerId, SHARED_FOLDER));
