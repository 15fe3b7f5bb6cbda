import { asRecord, collect, isNumber, parseTimestamp } from '../../engine/records/coerce';
import { clampText } from '../shared/computerRecord';

/** A file or folder in the shared folder of a computer. */
export interface SharedFolderEntry {
  name: string;
  /** Relative to the shared folder. */
  path: string;
  type: 'dir' | 'file';
  size: number | null;
  modifiedAt: number | null;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern rejects control characters
const forbiddenInPath = /[\\\u0000-\u001f]/;

/** Validates the name of a listed file or folder, or of a file to upload. */
export const isValidEntryName = (name: string): boolean =>
  name !== '' && name.length <= 200 && !name.includes('/') && !forbiddenInPath.test(name);

/**
 * Removes leading "./" and trailing slashes. Returns an empty string for the root, or null if the
 * path could lead outside the shared folder.
 */
export function normalizeFolderPath(path: string): string | null {
  if (path.startsWith('/')) return null;
  const clean = path.replace(/^\.\/+/, '').replace(/\/+$/, '');
  if (clean === '') return clean;
  const isInvalid = clean.length > 512 || forbiddenInPath.test(clean);
  return isInvalid || clean.split('/').some((part) => /^\.{0,2}$/.test(part)) ? null : clean;
}

/** Sorts folders first. An entry without a path is in the listed folder. */
export function normalizeFolderEntries(response: unknown, folder = ''): SharedFolderEntry[] {
  const list = Array.isArray(response) ? response : asRecord(response).items;
  const entries = collect(list, (value): SharedFolderEntry | null => {
    const raw = asRecord(value);
    const name = clampText(raw.name, 200);
    if (!name || !isValidEntryName(name) || name === '.' || name === '..') return null;
    const path = typeof raw.path === 'string' ? normalizeFolderPath(raw.path) : null;
    return {
      name,
      path: path ?? (folder ? `${folder}/${name}` : name),
      type: raw.type === 'dir' ? 'dir' : 'file',
      size: isNumber(raw.size) && raw.size >= 0 ? raw.size : null,
      modifiedAt: parseTimestamp(raw.modifiedAt),
    };
  });
  const rank = ({ type }: SharedFolderEntry) => (type === 'dir' ? 0 : 1);
  return entries.sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name));
}
