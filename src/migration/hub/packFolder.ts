import { isAttachedFile } from '../../engine/migration/coverage';
import { ImportError } from '../../engine/migration/openZip';
import { ZIP_LIMITS } from '../../engine/migration/zip';
import { zipFiles } from '../../engine/migration/zipFiles';
import { translate } from '../../i18n/translate';

const isRead = (path: string) => /\.jsonl?$/i.test(path);

/** Pictures and other attached files come without what is in them. */
async function* listFiles(
  folder: FileSystemDirectoryEntry,
): AsyncGenerator<{ path: string; file: File | null }> {
  const reader = folder.createReader();
  for (;;) {
    // Each call gives only the next few.
    const entries = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (entries.length === 0) return;
    for (const entry of entries) {
      const path = entry.fullPath.replace(/^\//, '');
      if (entry.isDirectory) yield* listFiles(entry as FileSystemDirectoryEntry);
      else if (isRead(path)) {
        const file = await new Promise<File>((resolve, reject) =>
          (entry as FileSystemFileEntry).file(resolve, reject),
        );
        yield { path, file };
      } else if (isAttachedFile(path)) yield { path, file: null };
    }
  }
}

/** Some browsers unpack an archive as soon as it has arrived, and leave a folder in its place. */
export async function packFolder(folder: FileSystemDirectoryEntry): Promise<File> {
  const files: { path: string; file: File }[] = [];
  let size = 0;
  // Said here, since for an archive the answer is to unpack it.
  const refuse = (text: string) => {
    throw new ImportError(translate(text));
  };
  let hasAttached = false;
  for await (const { path, file } of listFiles(folder)) {
    // The first one stands for all: the report says that they are there.
    if (!file && hasAttached) continue;
    hasAttached ||= !file;
    const found = { path, file: file ?? new File([], path) };
    size += found.file.size;
    if (size > ZIP_LIMITS.archive) refuse('mig.err_too_big');
    // Somebody may have dropped all that they own.
    if (files.push(found) > ZIP_LIMITS.entries) refuse('mig.err_too_many_files');
  }
  return zipFiles(folder.name, files);
}
