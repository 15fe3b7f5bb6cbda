/*
 * Offers the files of a server over SFTP through the same `Disk` interface that local folders use.
 * The callbacks of `ssh2` become promises, and its stats become `DiskEntry` objects. Paths follow
 * POSIX rules, whatever system the engine runs on.
 */
import { posix } from 'node:path';
import ssh2, { type SFTPWrapper, type Stats } from 'ssh2';
import {
  fileChanges,
  listServerFolder,
  replaceServerFile,
  streamServerFile,
  toPromise,
  toVoidPromise,
} from './serverFiles';
import { type Disk, type DiskEntry, getKind, SHARED_FOLDER } from './sharedFolder';

const { NO_SUCH_FILE } = ssh2.utils.sftp.STATUS_CODE;

/**
 * SFTP gives times in seconds, but entries hold milliseconds: 1700000000 becomes 1700000000000.
 */
const describe = (name: string, stats: Stats): DiskEntry => ({
  name,
  kind: getKind(stats),
  size: stats.size,
  modifiedAt: stats.mtime * 1000,
});

export const serverDisk = (files: SFTPWrapper): Disk => ({
  paths: posix,
  root: SHARED_FOLDER,
  // `realpath` alone is not enough: some servers also resolve paths that do not exist.
  async resolve(path) {
    try {
      const [realPath] = await Promise.all([
        toPromise<string>((done) => files.realpath(path, done)),
        toPromise<Stats>((done) => files.stat(path, done)),
      ]);
      return realPath;
    } catch (error) {
      // Only a missing file gives null; other errors, such as a lost connection, must not look
      // like one.
      if ((error as { code?: unknown }).code === NO_SUCH_FILE) return null;
      throw error;
    }
  },
  readLink: (path) => toPromise<string>((done) => files.readlink(path, done)),
  // `lstat` describes a symbolic link itself, not its target.
  stat: async (path) =>
    describe(posix.basename(path), await toPromise<Stats>((done) => files.lstat(path, done))),
  async list(path) {
    const entries = await listServerFolder(files, path);
    return entries.map(({ filename, attrs }) => describe(filename, attrs));
  },
  makeFolder: (path) => toVoidPromise((done) => files.mkdir(path, done)),
  read: (path) => streamServerFile(files, path),
  ...fileChanges(files),
  replace: (path, content) => replaceServerFile(files, path, content),
});
