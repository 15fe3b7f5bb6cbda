import type { Attachments, ComposerState, MarkupTarget } from '../types';

/** Puts the drawn copy in place of a chosen picture, which stays until the copy has arrived. */
export async function attachMarked(
  { composer, attachments }: { composer: ComposerState; attachments: Attachments },
  { threadId, uploadId }: MarkupTarget,
  drawn: File,
): Promise<void> {
  if (!(await attachments.attach([drawn], threadId))) return;
  const finish = () => {
    const { isUploading, files } = composer.get();
    if (isUploading) return;
    stop();
    // A refused copy has left the list; one that nobody could take yet waits in it.
    if (files[threadId]?.some(({ file }) => file === drawn)) attachments.remove(threadId, uploadId);
  };
  const stop = composer.subscribe(finish);
  finish();
}
