/*
 * Does the copying for an archive job that `commitCleanUp` has started, and sees the job through
 * to `completed` or `failed`. The originals stay where they are.
 */
import { constants } from 'node:fs';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { passingTrouble } from '../../base/database/trouble';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { archiveIn, folderName, writeIndex } from './archiveIndex';
import type { Candidate } from './candidates';
import { type Job, moveJob, noteProgress } from './jobs';
import { noteAside } from './setAside';

/** Copies files into the archive: all of them, or none. A copy counts once its row is stored. */
export async function archiveFiles(w: Workspace, job: Job, files: Candidate[]): Promise<void> {
  // Each copy gets an id and a folder of its own, so two files with the same label cannot
  // overwrite each other.
  const copies = files.map((file) => ({ ...file, copyId: newId() }));
  const folder = archiveIn(w, w.accountId);
  const all = files.reduce((sum, { bytes }) => sum + bytes, 0);
  let done = 0;
  try {
    for (const { id, label, copyId, bytes } of copies) {
      await mkdir(join(folder, copyId), { recursive: true, mode: 0o700 });
      const place = join(folder, copyId, folderName(label));
      // Shares the blocks on disk where the file system can do that, and makes an ordinary copy
      // elsewhere.
      await copyFile(w.files.pathOf(id), place, constants.COPYFILE_FICLONE);
      done += bytes;
      noteProgress(job.id, done / all);
    }
    await w.db.insist(() =>
      w.db.transaction(() => {
        // The rows and the finished state are stored in one transaction, so a completed job has a
        // row for each of its copies.
        for (const { id, copyId, label, bytes, botId } of copies) {
          noteAside(w, {
            id: copyId,
            kind: 'copy',
            source: id,
            botId,
            name: label,
            bytes,
            record: '{}',
          });
        }
        moveJob(w, job, 'completed');
        w.db.afterCommit(() => writeIndex(w, w.accountId));
      }),
    );
  } catch (error) {
    // This also runs over copies that were never begun; `force` keeps a missing folder from being
    // an error.
    for (const { copyId } of copies) {
      await rm(join(folder, copyId), { recursive: true, force: true });
    }
    const code = passingTrouble(error)?.code ?? 'copy_failed';
    await w.db.insist(() => moveJob(w, job, 'failed', { errors: [{ code }] }));
  }
}
