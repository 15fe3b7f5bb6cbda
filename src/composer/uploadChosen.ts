/*
 * Runs one upload and mirrors it in the file list of the thread: `uploading` first, then `ready`
 * with the stored record, or `local` while the error goes on to the caller.
 */
import { changeFiles } from './composerState';
import type { ComposerParts, PendingAttachment } from './types';
import { uploadFile } from './uploadFile';

/** Uploads a chosen file and shows on its chip how that goes. */
export async function uploadChosen(
  { engine, composer }: Pick<ComposerParts, 'engine' | 'composer'>,
  threadId: string,
  { uploadId, file }: PendingAttachment,
): Promise<void> {
  // Matches by `uploadId`, so nothing changes if the file has left the list.
  const show = (change: Partial<PendingAttachment>) =>
    changeFiles(composer, threadId, (files) =>
      files.map((other) => (other.uploadId === uploadId ? { ...other, ...change } : other)),
    );
  show({ status: 'uploading' });
  try {
    const uploaded = await uploadFile(engine.api, file, uploadId);
    show({ status: 'ready', uploaded });
  } catch (error) {
    show({ status: 'local' });
    throw error;
  }
}
