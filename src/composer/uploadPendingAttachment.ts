import { updateFiles } from './composerState';
import type { ComposerParts, PendingAttachment } from './types';
import { uploadFile } from './uploadFile';

export async function uploadPendingAttachment(
  { engine, composer }: Pick<ComposerParts, 'engine' | 'composer'>,
  threadId: string,
  { uploadId, file }: PendingAttachment,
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
    update({ status: 'local' });
    throw error;
  }
}
