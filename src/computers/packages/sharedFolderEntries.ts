import { asRecord, collect, isNumber, parseTimestamp } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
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

const units = [
  (value0: string) => translate('{value0} Б', { value0 }),
  (value0: string) => translate('{value0} КБ', { value0 }),
  (value0: string) => translate('{value0} МБ', { value0 }),
  (value0: string) => translate('{value0} ГБ', { value0 }),
];

/** Formats the size of a file, for example "500 B", "1.5 KB" or "10 KB". */
export function formatEntrySize(bytes: number | null): string {
  if (bytes === null) return '';
  let size = bytes;
  let unit = 0;
  while (size >= 1024 && unit < units.length - 1) {
    size /= 1024;
    unit += 1;
  }
  const text = unit === 0 ? String(size) : size.toFixed(size < 10 ? 1 : 0);
  return units[unit]?.(text) ?? '';
}
