import { ImportError } from '../../engine/migration/openZip';
import { packFiles } from '../../engine/migration/packFiles';
import { ZIP_LIMITS } from '../../engine/migration/zip';
import { translate } from '../../i18n/translate';

const isRead = (path: string) => /\.jsonl?$/i.test(path);

async function* listFiles(
  folder: FileSystemDirectoryEntry,
): AsyncGenerator<{ path: string; file: File }> {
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
      }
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
  for await (const found of listFiles(folder)) {
    size += found.file.size;
    if (size > ZIP_LIMITS.archive) refuse('mig.err_too_big');
    // Somebody may have dropped all that they own.
    if (files.push(found) > ZIP_LIMITS.entries) refuse('mig.err_too_many_files');
  }
  return packFiles(folder.name, files);
}
