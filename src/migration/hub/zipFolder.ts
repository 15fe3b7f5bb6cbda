import { isAttachedFile } from '../../engine/migration/coverage';
import { ImportError } from '../../engine/migration/openZip';
import { ZIP_LIMITS } from '../../engine/migration/zip';
import { zipFiles } from '../../engine/migration/zipFiles';
import { translate } from '../../i18n/translate';

const isJsonFile = (path: string) => /\.jsonl?$/i.test(path);

/**
 * Yields the files of a folder that matter for the import. Attached files come without their
 * content, because only their names are needed.
 */
async function* listFiles(
  folder: FileSystemDirectoryEntry,
): AsyncGenerator<{ path: string; file: File | null }> {
  const reader = folder.createReader();
  for (;;) {
    // `readEntries` returns only some of the entries per call.
    const entries = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (entries.length === 0) return;
    for (const entry of entries) {
      const path = entry.fullPath.replace(/^\//, '');
      if (entry.isDirectory) yield* listFiles(entry as FileSystemDirectoryEntry);
      else if (isJsonFile(path)) {
        const file = await new Promise<File>((resolve, reject) =>
          (entry as FileSystemFileEntry).file(resolve, reject),
        );
        yield { path, file };
      } else if (isAttachedFile(path)) yield { path, file: null };
    }
  }
}

/**
 * Packs a folder into a zip file. Some browsers unpack downloaded archives automatically, so
 * users may have only the folder.
 */
export async function zipFolder(folder: FileSystemDirectoryEntry): Promise<File> {
  const files: { path: string; file: File }[] = [];
  let size = 0;
  // Throws an error with a text for folders. The texts for archives would tell the user to unpack
  // them.
  const throwError = (text: string) => {
    throw new ImportError(translate(text));
  };
  let hasAttachment = false;
  for await (const { path, file } of listFiles(folder)) {
    // The import report only mentions whether there are attached files, so one of them is enough.
    if (!file && hasAttachment) continue;
    hasAttachment ||= !file;
    const entry = { path, file: file ?? new File([], path) };
    size += entry.file.size;
    if (size > ZIP_LIMITS.archive) throwError('mig.err_too_big');
    // The user may have dropped a very large folder by mistake.
    if (files.push(entry) > ZIP_LIMITS.entries) throwError('mig.err_too_many_files');
  }
  return zipFiles(folder.name, files);
}
