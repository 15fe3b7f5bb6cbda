/*
 * Offers the files of a server as a `Disk`, by turning the callbacks of an SFTP session into
 * promises. The session is handed in and is not closed here. Failures reach the caller as they
 * are, except that `locate` answers null where nothing exists.
 */
import { basename } from 'node:path/posix';
import ssh2, { type FileEntryWithStats, type SFTPWrapper, type Stats } from 'ssh2';
import { finished, promised, replaceAtServer } from './serverFiles';
import { type Disk, type DiskEntry, kindOf, SHARED_FOLDER } from './sharedFolder';

const { NO_SUCH_FILE } = ssh2.utils.sftp.STATUS_CODE;

/**
 * SFTP counts `mtime` in seconds, `modifiedAt` in milliseconds: 1700 becomes 1700000.
 */
const describe = (name: string, stats: Stats): DiskEntry => ({
  name,
  kind: kindOf(stats),
  size: stats.size,
  modifiedAt: stats.mtime * 1000,
});

/** The shared folder of a real server lies where its user is at home. */
export const serverDisk = (files: SFTPWrapper): Disk => ({
  root: SHARED_FOLDER,
  // Some servers also name a place where there is nothing.
  async locate(path) {
    try {
      const place = await promised<string>((done) => files.realpath(path, done));
      // Its result is not needed: it fails if the resolved path does not exist.
      await promised<Stats>((done) => files.stat(place, done));
      return place;
    } catch (error) {
      if ((error as { code?: unknown }).code === NO_SUCH_FILE) return null;
      throw error;
    }
  },
  // `lstat` describes a symbolic link itself, not what it points to.
  look: async (path) =>
    describe(basename(path), await promised<Stats>((done) => files.lstat(path, done))),
  async list(path) {
    const entries = await promised<FileEntryWithStats[]>((done) => files.readdir(path, done));
    return entries.map(({ filename, attrs }) => describe(filename, attrs));
  },
  makeFolder: (path) => finished((done) => files.mkdir(path, done)),
  read: (path) => files.createReadStream(path),
  // `wx` refuses a path that is already taken; existing files go through `replace`.
  write: (path, content) =>
    finished((done) => files.writeFile(path, Buffer.from(content), { flag: 'wx' }, done)),
  replace: (path, content) => replaceAtServer(files, path, content),
  rename: (path, newPath) => finished((done) => files.rename(path, newPath, done)),
  remove: (path) => finished((done) => files.unlink(path, done)),
});
