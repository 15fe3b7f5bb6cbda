import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, join, parse, resolve } from 'node:path';
import { localDisk } from '../integrations/computers/localDisk';
import type { ListNames } from './findPaths';
import { findClosedName, findTarget, type GuestFile } from './guestFileRules';

// Finds what a full path can mean on this computer: a file that exists, also with other characters or an
// ending that it leaves out, several by a pattern, or a new one.

export const disk = localDisk(homedir());

/**
 * Returns the real path, or null if there is no such file or a text is no valid path. Some programs also
 * find a name that is written with other Unicode characters, such as "u" and two dots for "ü".
 */
export async function findReal(path: string): Promise<string | null> {
  const real = await disk.resolve(path).catch(() => null);
  if (real !== null || path.normalize('NFD') === path.normalize('NFC')) return real;
  const folder = await findReal(dirname(path));
  const names = folder === null ? [] : await readdir(folder).catch((): string[] => []);
  const name = names.find((one) => one.normalize() === basename(path).normalize());
  return folder && name ? disk.resolve(join(folder, name)).catch(() => null) : null;
}

export interface NamedFile extends GuestFile {
  /** It stands somewhere in a longer text, such as a query. */
  isMentioned?: boolean;
}

export async function findExisting(path: string): Promise<NamedFile | null> {
  const real = await findReal(path);
  return real === null ? null : { path: real, isFolder: (await disk.stat(real)).kind === 'dir' };
}

/** Notes also have a title, such as "Family Passwords" for `family-passwords.md`. */
const toTitle = (name: string): string => name.toLowerCase().replace(/[\s_-]+/g, ' ');

/** Returns the files that a name without an ending can mean: many programs add `.md` or `.db` themselves. */
export async function findWithEnding(path: string, listFolder: ListNames): Promise<NamedFile[]> {
  const folder = dirname(path);
  const names = extname(path) ? [] : await listFolder(folder);
  const title = toTitle(basename(path));
  const own = names.filter((one) => toTitle(parse(one).name) === title);
  const files = await Promise.all(own.map((one) => findExisting(join(folder, one))));
  return files.filter((file) => file !== null);
}

export const isPattern = (path: string): boolean => /[*?[]/.test(path);

/** Returns an expression for the names that a pattern can mean. `*.md` means no hidden ones, but `*env` can. */
function readPattern(pattern: string): RegExp {
  const simple = pattern.replace(/\[[^\]]{1,50}\]/g, '?').replace(/\*.*\*/, '*');
  const source = simple
    .replace(/[^\w*?]/g, '\\$&')
    .replaceAll('?', '.')
    .replace('*', '.*');
  return new RegExp(`^${/^\*(\W|$)/.test(simple) ? '(?!\\.)' : ''}${source}$`, 'is');
}

/** Returns the closed files that a pattern such as `.e*v` can mean. */
export async function findClosedMatches(path: string, listFolder: ListNames): Promise<NamedFile[]> {
  if (!isPattern(path)) return [];
  const { dir, base } = parse(path);
  const pattern = readPattern(base);
  // In `*/passwords.txt`, the name alone decides.
  const names = isPattern(dir) ? [base] : await listFolder(dir);
  return names
    .filter((name) => pattern.test(name))
    .map((name) => ({ path: join(dir, name), isFolder: false }))
    .filter((file) => findClosedName({ home: homedir(), linked: [] }, file) !== null);
}

/**
 * Returns a file that does not exist yet, maybe in new folders or where a link leads. Returns null if the text
 * is no path. A slash at the end of a path hides from the system, but not from every program, that the file
 * exists.
 */
export async function findNew(path: string): Promise<NamedFile | null> {
  let place = path;
  let folder = await findReal(dirname(place));
  while (!folder && dirname(place) !== place) {
    place = dirname(place);
    folder = await findReal(dirname(place));
  }
  // Nobody creates files beside the system's folders, but addresses such as `/login` look like them.
  if (!folder || dirname(folder) === folder) return null;
  const target = await findTarget(disk, resolve(folder, path.slice(dirname(place).length + 1)));
  // A new `origin/HEAD` is a branch.
  return (await findExisting(target)) ?? { path: target, isFolder: place !== path, isNew: true };
}

/** Returns the paths that lead to folders, with the real path of each. */
export async function findFolders(paths: string[]): Promise<Map<string, string>> {
  const folders = new Map<string, string>();
  for (const path of paths) {
    const file = await findExisting(path);
    if (file?.isFolder) folders.set(path, file.path);
  }
  return folders;
}
