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
  realpath,
  rename,
  rm,
  unlink,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Workspace } from '../../context';
import type { Played } from './playedComputers';
import { type Disk, type DiskEntry, draftIn, kindOf, SHARED_FOLDER } from './sharedFolder';

const isMissing = ({ code }: NodeJS.ErrnoException) => code === 'ENOENT' || code === 'ENOTDIR';

const nullIfMissing = (error: Error): null => {
  if (isMissing(error)) return null;
  throw error;
};

async function look(path: string): Promise<DiskEntry> {
  const stats = await lstat(path);
  const { size, mtimeMs } = stats;
  return { name: basename(path), kind: kindOf(stats), size, modifiedAt: mtimeMs };
}

/** Gives a file the owner, the group and the mode of another. */
async function keepRights(file: FileHandle, path: string): Promise<void> {
  const { mode, uid, gid } = await lstat(path);
  const hasGroup = await file.chown(-1, gid).then(
    () => true,
    () => false,
  );
  // Only an administrator gives files away, and some disks know no rights at all.
  await file.chown(uid, -1).catch(() => {});
  // What one group may do is not for another.
  await file.chmod(mode & (hasGroup ? 0o7777 : 0o7707)).catch(() => {});
}

async function replace(path: string, content: Uint8Array): Promise<void> {
  // Its folder would allow another file in the place of one that nobody may change.
  await access(path, constants.W_OK);
  const draft = draftIn(dirname(path));
  try {
    const file = await open(draft, 'wx', 0o600);
    try {
      await file.writeFile(content);
      await keepRights(file, path);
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

/** As exFAT and many network drives say it. */
const knowsNoLinks = ({ code = '' }: NodeJS.ErrnoException): boolean =>
  /^(EPERM|ENOTSUP|EOPNOTSUPP|ENOSYS|EMLINK)$/.test(code);

/** Takes the new name first, so that nothing of that name is ever lost. */
async function move(path: string, newPath: string): Promise<void> {
  const isLinked = await link(path, newPath).then(
    () => true,
    (error: Error) => {
      if (knowsNoLinks(error)) return false;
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

/** The disk of this computer, with one folder that is shared. */
export const localDisk = (root: string): Disk => ({
  root,
  locate: (path) => realpath(path).catch(nullIfMissing),
  look,
  list: async (path) => Promise.all((await readdir(path)).map((name) => look(join(path, name)))),
  makeFolder: async (path) => void (await mkdir(path, { recursive: true, mode: 0o700 })),
  read: (path) => createReadStream(path),
  write: (path, content) => writeFile(path, content, { flag: 'wx', mode: 0o600 }),
  replace,
  rename: move,
  remove: (path) => rm(path, { force: true }),
});

/** A played computer has its files among the engine's own. */
export const playedDisk = (
  { settings }: Workspace,
  { accountId, computerId }: Pick<Played, 'accountId' | 'computerId'>,
): Disk => localDisk(join(settings.dataFolder, 'computers', accountId, computerId, SHARED_FOLDER));
