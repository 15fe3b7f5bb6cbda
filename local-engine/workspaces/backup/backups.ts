import { existsSync, mkdirSync, mkdtempSync, readdirSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Database } from '../../base/database/database';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { ApiError, notFound } from '../../base/http/apiError';
import { isGeneratedName, newId } from '../../base/ids';
import { readInSubprocess } from '../../base/readInSubprocess';
import { removeWhenFree } from '../../base/removeWhenFree';
import { translate } from '../../base/texts/language';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import { isComputerOwner } from '../../people/access';
import { damagedBackup, readArchive, requireArchive, writeArchive } from './archive';
import type { SnapshotReport } from './checkSnapshot';
import { countContents } from './countContents';
import { replaceIds } from './replaceIds';
import {
  findDeletedRooms,
  importRoomFiles,
  listRoomFiles,
  readSavedRooms,
  restoreRoom,
} from './savedRooms';
import { databasePathIn, restoreSnapshot, takeSnapshot } from './snapshot';

const HOUR = 3600_000;
/** Folders in which a backup is written or opened. */
const workFolder = /^(snapshot|opened)-\w{6}$/;
const MAX_ARCHIVE_BYTES = 8 * 1024 * 1024 * 1024;
/** Checking the backup of a large workspace can take minutes. */
const CHECK_TIMEOUT = 15 * 60_000;
/** How long the response may wait for the archive. The client gives up after 30 s. */
const MAX_WAIT = 20_000;

interface BackupJob {
  accountId: string;
  state: 'running' | 'ready' | 'failed';
  id: string;
  filename: string;
  endsAt: number;
  error?: string;
}

interface Upload {
  accountId: string;
  /** Absent until `preview` has decrypted and checked the archive. */
  opened?: {
    folder: string;
    /** The hosts outside this computer's network whose MCP servers may stay on. */
    publicHosts: string[];
  };
}

const listIds = ({ db, accountId }: Workspace, table: 'bots' | 'files'): string[] =>
  db
    .all<{ id: string }>(`SELECT id FROM ${table} WHERE accountId = ?`, accountId)
    .map(({ id }) => id);

/**
 * A file that is missing on the disk must not prevent the backup of the rest. Any other error must,
 * because the file may still be there.
 */
const isStored = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return false;
      throw error;
    },
  );

function readSnapshot<Found>(folder: string, read: (copy: Database) => Found): Found {
  const copy = new Database(databasePathIn(folder));
  try {
    return read(copy);
  } finally {
    copy.close();
  }
}
const readRoomsInSnapshot = (folder: string) => readSnapshot(folder, readSavedRooms);
const readFileIdsInSnapshot = (folder: string) =>
  readSnapshot(folder, (copy) => copy.all<{ id: string }>('SELECT id FROM files')).map(
    ({ id }) => id,
  );

/** Runs in a separate process with limits, because a backup is untrusted input. */
async function checkInSeparateProcess(
  { settings, accountId }: Workspace,
  folder: string,
): Promise<NonNullable<SnapshotReport['contents']>> {
  const reading = { as: 'backup', accountId, content: folder, within: CHECK_TIMEOUT } as const;
  const report = await readInSubprocess(settings.readerPath, reading).catch(() => '{}');
  const { contents, refusal }: SnapshotReport = JSON.parse(report);
  if (refusal) throw new ApiError(refusal.status, refusal.code, refusal.message);
  if (!contents) throw damagedBackup();
  return contents;
}

/**
 * Creates and restores archives of whole workspaces. Each archive is deleted after an hour, and
 * all of them when the engine starts.
 */
export class Backups {
  private readonly jobs = new Map<string, BackupJob>();
  private readonly uploads = new Map<string, Upload>();

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    for (const name of readdirSync(folder)) {
      if (isGeneratedName(name) || workFolder.test(name)) void removeWhenFree(join(folder, name));
    }
  }

  /**
   * Starts to write an archive, unless a job with this id exists already. The archives of most
   * workspaces are ready when this returns.
   */
  async start(w: Workspace, jobId: string, password: string) {
    if (!this.jobs.has(jobId)) {
      const [day] = localDateTimeOf(w, w.clock.now());
      const job: BackupJob = {
        accountId: w.accountId,
        state: 'running',
        id: newId(),
        filename: `tolva-${day}.tolva`,
        endsAt: Date.now() + HOUR,
      };
      this.jobs.set(jobId, job);
      const writing = this.write(w, job.id, password).then(
        () => {
          job.state = 'ready';
        },
        (error) => {
          const trouble = asTemporaryError(error);
          if (!trouble) console.error(error);
          job.state = 'failed';
          job.error =
            trouble?.message ??
            'The archive could not be written. The terminal in which Tolva runs says why.';
        },
      );
      setTimeout(() => this.deleteJob(jobId), HOUR).unref();
      await Promise.race([writing, wait(MAX_WAIT, undefined, { ref: false })]);
    }
    return this.describe(w, jobId);
  }

  describe(w: Workspace, jobId: string) {
    const job = this.jobs.get(jobId);
    if (job?.accountId !== w.accountId) throw notFound('backup');
    const { state, id, filename, endsAt, error } = job;
    const expiresInMs = Math.max(0, endsAt - Date.now());
    return { state, id, filename, expiresInMs, error: error && translate(w, error) };
  }

  findArchive(w: Workspace, archiveId: string): { path: string; filename: string } {
    const job = [...this.jobs.values()].find(({ id }) => id === archiveId);
    if (job?.accountId !== w.accountId || job.state !== 'ready') throw notFound('backup');
    return { path: this.pathOf(job.id), filename: job.filename };
  }

  /** Returns the size in bytes of all archives that the account has created or uploaded. */
  async measureSize(w: Workspace): Promise<number> {
    const createdJobs = [...this.jobs.values()].filter((job) => job.accountId === w.accountId);
    const uploads = [...this.uploads].filter(([, upload]) => upload.accountId === w.accountId);
    const ids = [...createdJobs.map(({ id }) => id), ...uploads.map(([id]) => id)];
    const sizes = ids.map(async (id) => (await stat(this.pathOf(id)).catch(() => null))?.size ?? 0);
    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  }

  async upload(w: Workspace, content: ReadableStream<Uint8Array>): Promise<string> {
    const id = newId();
    const path = this.pathOf(id);
    await w.files.writeTo(path, content, MAX_ARCHIVE_BYTES);
    await requireArchive(path).catch(async (error) => {
      await removeWhenFree(path);
      throw error;
    });
    this.uploads.set(id, { accountId: w.accountId });
    setTimeout(() => this.deleteUpload(id), HOUR).unref();
    return id;
  }

  /**
   * Decrypts and checks an uploaded archive without changing the workspace. Returns what the
   * archive holds and, as `here`, what the workspace holds now. It ends early when `signal` aborts.
   */
  async preview(w: Workspace, id: string, password: string, signal?: AbortSignal) {
    const upload = this.findUpload(w, id);
    const folder = mkdtempSync(join(this.folder, 'opened-'));
    try {
      await readArchive(this.pathOf(id), password, folder, signal);
      const { access, publicHosts, ...contents } = await checkInSeparateProcess(w, folder);
      if (upload.opened) await removeWhenFree(upload.opened.folder);
      upload.opened = { folder, publicHosts };
      // Other accounts neither see nor use these.
      const hidden = { sshServers: [], browser: { localNetwork: false, proxy: '' } };
      const shownAccess = { ...access, ...(!isComputerOwner(w) && hidden) };
      return { ...contents, ...shownAccess, here: countContents(w.db, w.accountId) };
    } catch (error) {
      await removeWhenFree(folder);
      throw error;
    }
  }

  /**
   * Replaces the workspace with the backup that `preview` has checked. Files are copied first:
   * without database rows they are not visible.
   */
  async restore(w: Workspace, id: string): Promise<void> {
    const { opened } = this.findUpload(w, id);
    if (!opened)
      throw new ApiError(409, 'not_previewed', 'Open the backup with its password first.');
    const { folder, publicHosts } = opened;
    await replaceIds(w, folder);
    const files = join(folder, 'files');
    const fileNames = existsSync(files) ? await readdir(files) : [];
    const snapshotFileIds = new Set(readFileIdsInSnapshot(folder));
    for (const name of fileNames.filter((id) => snapshotFileIds.has(id)))
      await w.files.importFile(name, join(files, name));
    const [filesBefore, botsBefore] = [listIds(w, 'files'), listIds(w, 'bots')];
    const rooms = findDeletedRooms(w, readRoomsInSnapshot(folder));
    const newFileIds = await importRoomFiles(w, rooms, folder);
    restoreSnapshot(w, folder, () => {
      w.callbacks.closeLocalAccess(w, publicHosts);
      w.turns.closeApprovedCalls(w);
      for (const room of rooms) restoreRoom(w, room, newFileIds);
    });
    w.turns.abortAccount(w.accountId);
    w.connections.close(w.accountId);
    const botsAfter = listIds(w, 'bots');
    // A bot that goes takes its browser with it, and one that comes must not find that of somebody else.
    for (const botId of new Set([...botsBefore, ...botsAfter]))
      if (!botsBefore.includes(botId) || !botsAfter.includes(botId))
        await w.browsers.remove(botId).catch(console.error);
    w.turns.recoverRestored(w);
    w.events.forceReload(w.accountId);
    const filesAfter = new Set(listIds(w, 'files'));
    // The workspace is restored by now. An old file that cannot be deleted only takes disk space.
    for (const fileId of filesBefore)
      if (!filesAfter.has(fileId)) await w.files.remove(fileId).catch(console.error);
    await this.deleteUpload(id);
  }

  private async write(w: Workspace, archiveId: string, password: string): Promise<void> {
    const folder = mkdtempSync(join(this.folder, 'snapshot-'));
    try {
      await takeSnapshot(w, folder);
      const files = [];
      const roomFileIds = listRoomFiles(readRoomsInSnapshot(folder)).map(({ id }) => id);
      for (const id of new Set([...listIds(w, 'files'), ...roomFileIds])) {
        const path = w.files.pathOf(id);
        if (await isStored(path)) files.push({ name: `files/${id}`, path });
      }
      const workspaceFiles = ['workspace.db', 'key'].map((name) => ({
        name,
        path: join(folder, name),
      }));
      await writeArchive(this.pathOf(archiveId), password, [...workspaceFiles, ...files]);
    } finally {
      await removeWhenFree(folder);
    }
  }

  private findUpload(w: Workspace, id: string): Upload {
    const upload = this.uploads.get(id);
    if (upload?.accountId !== w.accountId) throw notFound('backup');
    return upload;
  }

  private deleteJob(jobId: string): void {
    const job = this.jobs.get(jobId);
    this.jobs.delete(jobId);
    if (job) void removeWhenFree(this.pathOf(job.id));
  }

  private async deleteUpload(id: string): Promise<void> {
    const upload = this.uploads.get(id);
    this.uploads.delete(id);
    await removeWhenFree(this.pathOf(id));
    if (upload?.opened) await removeWhenFree(upload.opened.folder);
  }

  private pathOf(id: string): string {
    return join(this.folder, id);
  }
}
