/*
 * Uploads one attachment and records each stage in the file list of its thread. The caller decides
 * through `isRejected` which errors make another attempt pointless.
 */
import { removeFile, updateFiles } from './composerState';
import type { ComposerParts, PendingAttachment } from './types';
import { uploadFile } from './uploadFile';

/** If the upload fails, the file stays for another attempt unless `isRejected` returns true. */
export async function uploadPendingAttachment(
  { engine, composer }: Pick<ComposerParts, 'engine' | 'composer'>,
  threadId: string,
  { uploadId, file }: PendingAttachment,
  isRejected: (error: unknown) => boolean = () => false,
): Promise<void> {
  const update = (change: Partial<PendingAttachment>) =>
    updateFiles(composer, threadId, (files) =>
      files.map((other) => (other.uploadId === uploadId ? { ...other, ...change } : other)),
    );
  update({ status: 'uploading' });
  try {
    const uploaded = await uploadFile(engine.api, file, uploadId);
    update({ status: 'ready', uploaded });
  } catch (error) {
    // A rejected file leaves the list, while any other goes back to `local`. The error is thrown
    // in both cases, so the caller still has to handle it.
    if (isRejected(error)) removeFile(composer, threadId, uploadId);
    else update({ status: 'local' });
    throw error;
  }
}
