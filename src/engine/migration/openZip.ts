import { translate } from '../../i18n/translate';
import { streamJsonItems } from './jsonStream';
import {
  isZipBytes,
  readEntryText,
  readZipChunks,
  readZipDirectory,
  type ZipEntry,
  ZipError,
} from './zip';

/** An error whose message explains to the user why an import cannot continue. */
export class ImportError extends Error {}

export interface ZipReader {
  bytes: Uint8Array;
  entries: ZipEntry[];
  text(entry: ZipEntry): Promise<string>;
  /** Returns undefined if there is no such entry. */
  json(entry: ZipEntry | undefined, label?: string): Promise<unknown>;
  /**
   * Returns the objects of a JSON list one by one, because the list may be too large for memory.
   * It may continue in several files. If the list is only a part of the file, `lists` contains
   * the names that it may have.
   */
  items(files: ZipEntry[], ...lists: string[]): AsyncGenerator<unknown>;
  /** Returns at least `length` characters from the start of the entry, if it is long enough. */
  head(entry: ZipEntry, length: number): Promise<string>;
}

/** Touch screens cannot drag folders. */
export const canDragFolders = (): boolean => !globalThis.matchMedia?.('(hover: none)').matches;

let canDragInPage: boolean | undefined;

/** A worker cannot detect the input device, so the page passes the result to it. */
export function setCanDragFolders(canDrag: boolean): void {
  canDragInPage = canDrag;
}

/** Adds the hint that an unpacked folder works too, if the user can drag one. */
const addFolderHint = (text: string): string =>
  (canDragInPage ?? canDragFolders())
    ? `${text} ${translate('Подойдёт и распакованная папка: из неё читается только текст.')}`
    : text;

/**
 * Returns what the user can do about a rejected archive, or undefined if the caller has a better
 * text.
 */
export function zipErrorText(error: unknown): string | undefined {
  if (!(error instanceof ZipError)) return undefined;
  switch (error.code) {
    case 'archive-too-large':
    case 'entry-too-large':
      return addFolderHint(translate('mig.err_too_big'));
    case 'too-many-files':
      return addFolderHint(translate('mig.err_too_many_files'));
    case 'unsafe-path':
      return translate('mig.err_unsafe_zip');
    case 'locked':
      return translate(
        'Этот архив закрыт паролем. Распакуй его, упакуй снова без пароля и повтори.',
      );
    default:
      return undefined;
  }
}

/** True for files that macOS adds to archives. */
const isMacMetadata = (name: string) => /^__MACOSX\/|(?:^|\/)\._[^/]*$/.test(name);

export function openZip(bytes: Uint8Array): ZipReader {
  if (!isZipBytes(bytes)) throw new ImportError(translate('mig.err_not_zip'));
  let entries: ZipEntry[];
  try {
    entries = readZipDirectory(bytes).filter(({ name }) => !isMacMetadata(name));
  } catch (error) {
    throw new ImportError(zipErrorText(error) ?? translate('mig.err_broken_zip'));
  }
  const toImportError = (error: unknown, { name }: ZipEntry, label?: string) => {
    const value0 = label ?? name.split('/').pop() ?? '';
    return new ImportError(zipErrorText(error) ?? translate('mig.err_broken_file', { value0 }));
  };
  return {
    bytes,
    entries,
    text: (entry) =>
      readEntryText(bytes, entry).catch((error) => {
        throw toImportError(error, entry);
      }),
    head: (entry, length) => readEntryText(bytes, entry, length),
    async json(entry, label) {
      if (!entry) return undefined;
      try {
        return JSON.parse(await readEntryText(bytes, entry));
      } catch (error) {
        throw toImportError(error, entry, label);
      }
    },
    async *items(files, ...lists) {
      for (const file of files) {
        const items = streamJsonItems(readZipChunks(bytes, file), '', ...lists);
        for (;;) {
          // Converts only errors in the file, not errors of the code that processes the item.
          const next = await items.next().catch((error) => {
            throw toImportError(error, file);
          });
          if (next.done) break;
          yield next.value;
        }
      }
    },
  };
}
