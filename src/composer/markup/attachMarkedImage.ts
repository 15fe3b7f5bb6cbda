import { isUploading } from '../composerState';
import type { Attachments, ComposerState, MarkupTarget } from '../types';

/** Some systems report no MIME type. The file extension decides then. */
export function isMarkableImage(file: Pick<File, 'name' | 'type'> | undefined): boolean {
  if (!file) return false;
  return file.type
    ? /^image\/(png|jpeg|webp|gif|bmp)$/i.test(file.type)
    : /\.(png|jpe?g|webp|gif|bmp)$/i.test(file.name);
}

/** Returns the file name of the marked copy. A copy of a copy keeps its name. */
export function markedImageName(name: string): string {
  const bare = (name || 'image').replace(/\.[\p{L}\p{N}]+$/u, '').replace(/-marked$/i, '');
  return `${bare}-marked.png`;
}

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
    const { files } = composer.get();
    if (isUploading(composer.get(), threadId)) return;
    unsubscribe();
    // A rejected copy is no longer in the list, so the original stays. A copy that waits for the
    // connection is still in the list.
    if (files[threadId]?.some(({ file }) => file === markedImage))
      attachments.remove(threadId, uploadId);
  };
  const unsubscribe = composer.subscribe(finish);
  finish();
}
