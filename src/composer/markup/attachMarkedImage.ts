import type { Attachments, ComposerState, MarkupTarget } from '../types';

/**
 * Replaces an attached image with its marked copy. The original stays attached until the copy is
 * uploaded.
 */
export async function attachMarkedImage(
  { composer, attachments }: { composer: ComposerState; attachments: Attachments },
  { threadId, uploadId }: MarkupTarget,
  markedImage: File,
): Promise<void> {
  if (!(await attachments.attach([markedImage], threadId))) return;
  const finish = () => {
    const { isUploading, files } = composer.get();
    if (isUploading) return;
    unsubscribe();
    // A rejected copy is no longer in the list, so the original stays. A copy that waits for the
    // connection is still in the list.
    if (files[threadId]?.some(({ file }) => file === markedImage))
      attachments.remove(threadId, uploadId);
  };
  const unsubscribe = composer.subscribe(finish);
  finish();
}
