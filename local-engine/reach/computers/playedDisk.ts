import { createReadStream } from 'node:fs';
import { link, lstat, mkdir, readdir, realpath, rm, unlink, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Workspace } from '../../context';
import type { Played } from './playedComputers';
import { type Disk, type DiskEntry, kindOf, SHARED_FOLDER } from './sharedFolder';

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

/** The disk of this computer, with one folder that is shared. */
export const localDisk = (root: string): Disk => ({
  root,
  locate: (path) => realpath(path).catch(nullIfMissing),
  look,
  list: async (path) => Promise.all((await readdir(path)).map((name) => look(join(path, name)))),
  makeFolder: async (path) => void (await mkdir(path, { recursive: true, mode: 0o700 })),
  read: (path) => createReadStream(path),
  write: (path, content) => writeFile(path, content, { flag: 'wx', mode: 0o600 }),
  async rename(path, newPath) {
    await link(path, newPath);
    await unlink(path);
  },
  remove: (path) => rm(path, { force: true }),
});

/** A played computer has its files among the engine's own. */
export const playedDisk = (
  { settings }: Workspace,
  { accountId, computerId }: Pick<Played, 'accountId' | 'computerId'>,
): Disk => localDisk(join(settings.dataFolder, 'computers', accountId, computerId, SHARED_FOLDER));
