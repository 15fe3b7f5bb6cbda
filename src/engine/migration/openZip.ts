import { translate } from '../../i18n/translate';
import { readItems } from './jsonItems';
import {
  isZipBytes,
  readEntryText,
  readZipDirectory,
  readZipPieces,
  type ZipEntry,
  ZipError,
} from './zip';

/** Says in the user's words why an import cannot go on. */
export class ImportError extends Error {}

export interface ZipReader {
  bytes: Uint8Array;
  entries: ZipEntry[];
  text(entry: ZipEntry): Promise<string>;
  /** Nothing when there is no such entry. */
  json(entry: ZipEntry | undefined, label?: string): Promise<unknown>;
  /** The objects of a list that may be too long to be held at once, and may go on in further files.
   * Where the list is not a whole file, it has one of these names. */
  items(files: ZipEntry[], ...lists: string[]): AsyncGenerator<unknown>;
  /** At least so many characters of its beginning, if it has them. */
  head(entry: ZipEntry, length: number): Promise<string>;
}

/** Fingers drag no folders. */
export const canDragFolders = (): boolean => !globalThis.matchMedia?.('(hover: none)').matches;

let toldDragging: boolean | undefined;

/** A worker cannot see how its page is used, and is told. */
export function noteDragging(canDrag: boolean): void {
  toldDragging = canDrag;
}

/** What else helps where folders can be dragged. */
const orUnpacked = (text: string): string =>
  (toldDragging ?? canDragFolders())
    ? `${text} ${translate('Подойдёт и распакованная папка: из неё читается только текст.')}`
    : text;

/** What the user can do about a refused archive; undefined where the caller knows better. */
export function zipErrorText(error: unknown): string | undefined {
  if (!(error instanceof ZipError)) return undefined;
  switch (error.code) {
    case 'archive-too-large':
    case 'entry-too-large':
      return orUnpacked(translate('mig.err_too_big'));
    case 'too-many-files':
      return orUnpacked(translate('mig.err_too_many_files'));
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

/** What a Mac adds to the files of an archive. */
const isOfSystem = (name: string) => /^__MACOSX\/|(?:^|\/)\._[^/]*$/.test(name);

export function openZip(bytes: Uint8Array): ZipReader {
  if (!isZipBytes(bytes)) throw new ImportError(translate('mig.err_not_zip'));
  let entries: ZipEntry[];
  try {
    entries = readZipDirectory(bytes).filter(({ name }) => !isOfSystem(name));
  } catch (error) {
    throw new ImportError(zipErrorText(error) ?? translate('mig.err_broken_zip'));
  }
  const failure = (error: unknown, { name }: ZipEntry, label?: string) => {
    const value0 = label ?? name.split('/').pop() ?? '';
    return new ImportError(zipErrorText(error) ?? translate('mig.err_broken_file', { value0 }));
  };
  return {
    bytes,
    entries,
    text: (entry) =>
      readEntryText(bytes, entry).catch((error) => {
        throw failure(error, entry);
      }),
    head: (entry, length) => readEntryText(bytes, entry, length),
    async json(entry, label) {
      if (!entry) return undefined;
      try {
        return JSON.parse(await readEntryText(bytes, entry));
      } catch (error) {
        throw failure(error, entry, label);
      }
    },
    async *items(files, ...lists) {
      for (const file of files) {
        const items = readItems(readZipPieces(bytes, file), '', ...lists);
        for (;;) {
          // What fails while the item is worked on is no fault of the file.
          const next = await items.next().catch((error) => {
            throw failure(error, file);
          });
          if (next.done) break;
          yield next.value;
        }
      }
    },
  };
}
