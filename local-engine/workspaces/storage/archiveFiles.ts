/*
 * Copies the chosen files into new folders of the account's archive, then records all copies and
 * completes the job in a single transaction. Progress is reported by bytes during copying. If
 * copying or storing fails, the folders of this job are removed and the job ends as failed with an
 * error code.
 */
import { constants } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { newId } from '../../base/ids';
import { removeWhenFree } from '../../base/removeWhenFree';
import type { Workspace } from '../../context';
import { getArchiveFolder, getCopyName, writeArchiveIndex } from './archiveIndex';
import type { Candidate } from './cleanUpCandidates';
import { addSetAsideItem } from './setAsideItems';
import { type StorageJob, setProgress, updateJob } from './storageJobs';

/** Copies all files into the archive, or none. A copy counts once its row is stored. */
export async function archiveFiles(
  w: Workspace,
  job: StorageJob,
  files: Candidate[],
): Promise<void> {
  // The ids are chosen before the first copy, so that the error path can find the folder of each
  // copy, even of one that was only half written.
  const copies = files.map((file) => ({ ...file, copyId: newId() }));
  const folder = getArchiveFolder(w, w.accountId);
  const totalBytes = files.reduce((sum, { bytes }) => sum + bytes, 0);
  let copiedBytes = 0;
  try {
    for (const { id, label, copyId, bytes } of copies) {
      await mkdir(join(folder, copyId), { recursive: true, mode: 0o700 });
      const path = join(folder, copyId, getCopyName(label));
      // The flag lets the file system share the blocks of both files where it supports that, and
      // falls back to a normal copy elsewhere.
      await copyFile(w.files.pathOf(id), path, constants.COPYFILE_FICLONE);
      copiedBytes += bytes;
      setProgress(job.id, copiedBytes / totalBytes);
    }
    await w.db.retryUntilStored(() =>
      w.db.transaction(() => {
        for (const { id, copyId, label, bytes, botId } of copies) {
          addSetAsideItem(w, {
            id: copyId,
            kind: 'copy',
            source: id,
            botId,
            name: label,
            bytes,
            record: '{}',
          });
        }
        updateJob(w, job, 'completed');
        w.db.afterCommit(() => writeArchiveIndex(w, w.accountId));
      }),
    );
  } catch (error) {
    for (const { copyId } of copies) {
      await removeWhenFree(join(folder, copyId));
    }
    const code = asTemporaryError(error)?.code ?? 'copy_failed';
    await w.db.retryUntilStored(() => updateJob(w, job, 'failed', { errors: [{ code }] }));
  }
}
