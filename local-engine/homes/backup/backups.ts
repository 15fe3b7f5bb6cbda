/*
 * Makes archives of a workspace, takes in archives that were brought, and puts their contents in
 * the place of the workspace. Making one runs in the background: a job is started, asked about and
 * then found by the id of its archive. Bringing one back takes three calls in order: upload stores
 * the file, preview opens and checks it, and restore uses the folder that preview left. Jobs and
 * uploads are known only in memory, while their files lie in one folder under their ids. Each
 * lookup compares the account, and somebody else's id gets the same answer as an unknown one.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Database } from '../../base/database/database';
import { passingTrouble } from '../../base/database/trouble';
import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { readApart } from '../../base/readApart';
import { phrase } from '../../base/words/language';
import { momentOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { damagedBackup, needArchive, readArchive, writeArchive } from './archive';
import type { Checked, Report } from './checkSnapshot';
import { countContents } from './contents';
import { renewIds } from './renewIds';
import { adoptFiles, bringRoomBack, filesOfRooms, lostRooms, readSavedRooms } from './savedRooms';
import { databaseIn, restoreSnapshot, takeSnapshot } from './snapshot';

const HOUR = 3600_000;
const largest = 8 * 1024 * 1024 * 1024;
/** A workspace of many years takes its time. */
const CHECKED_WITHIN = 15 * 60_000;

/**
 * Jobs are kept under an id that the caller chooses, while the id in here is made by the engine
 * and names the file of the archive.
 */
interface Job {
  accountId: string;
  state: 'running' | 'ready' | 'failed';
  id: string;
  filename: string;
  endsAt: number;
  error?: string;
}

/** An archive that somebody brought, and the folder into which it was opened. */
interface Upload {
  accountId: string;
  /**
   * Set only after a preview has succeeded. Without it, restore refuses.
   */
  opened?: string;
}

const idsOfFiles = (w: Workspace): string[] =>
  w.db
    .all<{ id: string }>('SELECT id FROM files WHERE accountId = ?', w.accountId)
    .map(({ id }) => id);

/**
 * The copy is closed as soon as read returns, also after an error. So read must finish at once and
 * return plain values, not a promise or something that still queries the copy.
 */
function readSnapshot<Found>(folder: string, read: (copy: Database) => Found): Found {
  const copy = new Database(databaseIn(folder));
  try {
    return read(copy);
  } finally {
    copy.close();
  }
}
const savedRoomsIn = (folder: string) => readSnapshot(folder, readSavedRooms);
const idsInSnapshot = (folder: string) =>
  readSnapshot(folder, (copy) => copy.all<{ id: string }>('SELECT id FROM files')).map(
    ({ id }) => id,
  );

/** Whoever made it may mean harm. */
async function checkApart({ settings, accountId }: Workspace, folder: string): Promise<Checked> {
  const reading = { as: 'backup', accountId, content: folder, within: CHECKED_WITHIN } as const;
  // A reader that fails or takes too long counts as an empty report. It holds neither contents nor
  // a refusal, so it ends as a damaged backup.
  const report = await readApart(settings.readerPath, reading).catch(() => '{}');
  const { contents, refusal }: Report = JSON.parse(report);
  // The report is JSON, so a refusal arrives as plain data and has to be built again.
  if (refusal) throw new Refusal(refusal.status, refusal.code, refusal.message);
  if (!contents) throw damagedBackup();
  return contents;
}

/** Archives of whole workspaces. They stay for an hour, and never longer than the engine runs. */
export class Backups {
  private readonly jobs = new Map<string, Job>();
  private readonly uploads = new Map<string, Upload>();

  constructor(private readonly folder: string) {
    // The maps start empty, so nothing could find or remove the files of an earlier run.
    // Everything in this folder is deleted, which is why it must hold nothing else.
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  /** Begins to write an archive; a job that exists already goes on. */
  start(w: Workspace, jobId: string, password: string) {
    // A second call with the same id ignores its password and describes the job as it stands. This
    // holds for a failed job too until its hour is over, so another attempt needs a new id.
    if (!this.jobs.has(jobId)) {
      const [day] = momentOf(w, w.clock.now());
      const job: Job = {
        accountId: w.accountId,
        state: 'running',
        id: newId(),
        filename: `tolva-${day}.tolva`,
        endsAt: Date.now() + HOUR,
      };
      this.jobs.set(jobId, job);
      // Nobody waits for this: the caller gets the state "running" at once. Both outcomes are
      // handled here, so that a failure ends in the job and not as an unhandled rejection.
      this.write(w, job.id, password).then(
        () => {
          job.state = 'ready';
        },
        (error) => {
          const trouble = passingTrouble(error);
          if (!trouble) console.error(error);
          job.state = 'failed';
          job.error =
            trouble?.message ??
            'The archive could not be written. The terminal in which Tolva runs says why.';
        },
      );
      // The hour counts from the start of the job, not from its end. The timer does not keep the
      // process alive.
      setTimeout(() => this.forget(jobId), HOUR).unref();
    }
    return this.describe(w, jobId);
  }

  describe(w: Workspace, jobId: string) {
    const job = this.jobs.get(jobId);
    if (job?.accountId !== w.accountId) throw notFound('backup');
    const { state, id, filename, endsAt, error } = job;
    const expiresInMs = Math.max(0, endsAt - Date.now());
    // The error is stored as it was raised and put into the words of the workspace only when
    // somebody asks.
    return { state, id, filename, expiresInMs, error: error && phrase(w, error) };
  }

  /** Where a finished archive lies. */
  find(w: Workspace, archiveId: string): { path: string; filename: string } {
    const job = [...this.jobs.values()].find(({ id }) => id === archiveId);
    if (job?.accountId !== w.accountId || job.state !== 'ready') throw notFound('backup');
    return { path: this.pathOf(job.id), filename: job.filename };
  }

  /** What the archives of an account take while they are here. */
  async sizeFor(w: Workspace): Promise<number> {
    const made = [...this.jobs.values()].filter((job) => job.accountId === w.accountId);
    const brought = [...this.uploads].filter(([, upload]) => upload.accountId === w.accountId);
    const ids = [...made.map(({ id }) => id), ...brought.map(([id]) => id)];
    // An archive whose file does not exist yet, or whose job failed early, counts as 0. The
    // folders of opened archives are not included.
    const sizes = ids.map(async (id) => (await stat(this.pathOf(id)).catch(() => null))?.size ?? 0);
    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  }

  async upload(w: Workspace, content: ReadableStream<Uint8Array>): Promise<string> {
    const id = newId();
    const path = this.pathOf(id);
    await w.files.writeTo(path, content, largest);
    // The mark can be checked only once the file is on the disk. A foreign file is removed again,
    // and it never gets into the map.
    await needArchive(path).catch(async (error) => {
      await rm(path, { force: true });
      throw error;
    });
    this.uploads.set(id, { accountId: w.accountId });
    setTimeout(() => this.drop(id), HOUR).unref();
    return id;
  }

  /** Opens and checks an archive beside the workspace, which stays as it is. Says what the archive
   * holds, and what it would take the place of. */
  async preview(w: Workspace, id: string, password: string) {
    const upload = this.findUpload(w, id);
    // Each attempt gets a folder of its own, since unpacking fails on files that exist.
    const folder = mkdtempSync(join(this.folder, 'opened-'));
    try {
      await readArchive(this.pathOf(id), password, folder);
      const contents = await checkApart(w, folder);
      // The folder of an earlier preview goes only after the new one has passed. A wrong password
      // at the second attempt thus leaves the first result usable.
      if (upload.opened) await rm(upload.opened, { recursive: true, force: true });
      upload.opened = folder;
      return { ...contents, here: countContents(w.db, w.accountId) };
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
  }

  /** Replaces the workspace. Files come first: without their rows nobody sees them. */
  async restore(w: Workspace, id: string): Promise<void> {
    const { opened } = this.findUpload(w, id);
    if (!opened)
      throw new Refusal(409, 'not_previewed', 'Open the backup with its password first.');
    // Comes before the ids in the opened folder are read, because everything below relies on those
    // ids.
    await renewIds(w, opened);
    const files = join(opened, 'files');
    const brought = existsSync(files) ? await readdir(files) : [];
    // Only files that have a row in the snapshot are taken over. Others in the archive would lie
    // on the disk without anything that refers to them.
    const own = new Set(idsInSnapshot(opened));
    for (const name of brought.filter((id) => own.has(id)))
      await w.files.adopt(name, join(files, name));
    // Must be read before the snapshot replaces the rows; afterwards the old ids would be unknown
    // and their files would stay for good.
    const before = idsOfFiles(w);
    const rooms = lostRooms(w, savedRoomsIn(opened));
    const adopted = await adoptFiles(w, rooms, opened);
    restoreSnapshot(w, opened, () => {
      for (const room of rooms) bringRoomBack(w, room, adopted);
    });
    // What still refers to the replaced workspace is let go only now. If a step above throws, none
    // of this happens.
    w.turns.forget(w.accountId);
    w.connections.close(w.accountId);
    w.events.startAnew(w.accountId);
    // If the workspace had files a and b and now has b and c, only a is removed.
    const kept = new Set(idsOfFiles(w));
    // The workspace is there by now; a file that stays behind takes only room.
    for (const gone of before) if (!kept.has(gone)) await w.files.remove(gone).catch(console.error);
    // Comes last, so a restore that failed can be tried again with the same upload until its hour
    // is over.
    this.drop(id);
  }

  private async write(w: Workspace, archiveId: string, password: string): Promise<void> {
    const folder = mkdtempSync(join(this.folder, 'snapshot-'));
    try {
      await takeSnapshot(w, folder);
      const files = [];
      const inRooms = filesOfRooms(savedRoomsIn(folder)).map(({ id }) => id);
      // A file can belong both to the workspace and to a saved room. The set keeps it from being
      // packed twice, which would make the archive impossible to unpack.
      for (const id of new Set([...idsOfFiles(w), ...inRooms])) {
        const path = w.files.pathOf(id);
        // A file that was lost on the disk does not keep the rest from being saved.
        if (await stat(path).catch(() => null)) files.push({ name: `files/${id}`, path });
      }
      // These names and the prefix "files/" must match the pattern that archive.ts accepts, or the
      // archive could be written but not opened.
      const own = ['workspace.db', 'key'].map((name) => ({ name, path: join(folder, name) }));
      await writeArchive(this.pathOf(archiveId), password, [...own, ...files]);
    } finally {
      // The snapshot is only material for the archive and goes whether writing succeeded or not.
      rmSync(folder, { recursive: true, force: true });
    }
  }

  private findUpload(w: Workspace, id: string): Upload {
    const upload = this.uploads.get(id);
    if (upload?.accountId !== w.accountId) throw notFound('backup');
    return upload;
  }

  private forget(jobId: string): void {
    const job = this.jobs.get(jobId);
    this.jobs.delete(jobId);
    if (job) rmSync(this.pathOf(job.id), { force: true });
  }

  /**
   * May run twice for one id, first after a restore and later from the timer. The second time it
   * finds no entry and no file, and does nothing.
   */
  private drop(id: string): void {
    const upload = this.uploads.get(id);
    this.uploads.delete(id);
    rmSync(this.pathOf(id), { force: true });
    if (upload?.opened) rmSync(upload.opened, { recursive: true, force: true });
  }

  private pathOf(id: string): string {
    return join(this.folder, id);
  }
}
