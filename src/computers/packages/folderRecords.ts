import { asRecord, collect, isNumber, parseTimestamp } from '../../engine/records/coerce';
import { clampText } from '../core/records';

/** One item of the folder that a computer shares with its user. */
export interface SharedFolderEntry {
  name: string;
  /** From the root of the shared folder. */
  path: string;
  type: 'dir' | 'file';
  size: number | null;
  modifiedAt: number | null;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is refused
const badInPath = /[\\\u0000-\u001f]/;

/** Holds for what is listed and for what the user uploads. */
export const isEntryName = (name: string): boolean =>
  name !== '' && name.length <= 200 && !name.includes('/') && !badInPath.test(name);

/** The path without its ornaments, empty for the root; null when it may lead elsewhere. */
export function normalizeFolderPath(path: string): string | null {
  if (path.startsWith('/')) return null;
  const clean = path.replace(/^\.\/+/, '').replace(/\/+$/, '');
  if (clean === '') return clean;
  const isBad = clean.length > 512 || badInPath.test(clean);
  return isBad || clean.split('/').some((part) => /^\.{0,2}$/.test(part)) ? null : clean;
}

/** Folders first. An item without a path of its own lies in the folder that was listed. */
export function normalizeFolderEntries(answer: unknown, folder = ''): SharedFolderEntry[] {
  const list = Array.isArray(answer) ? answer : asRecord(answer).items;
  const entries = collect(list, (value): SharedFolderEntry | null => {
    const raw = asRecord(value);
    const name = clampText(raw.name, 200);
    if (!name || !isEntryName(name) || name === '.' || name === '..') return null;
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
