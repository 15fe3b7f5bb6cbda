import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import platformPaths, { basename, dirname, type PlatformPath } from 'node:path';
import { rememberAnswers } from './rememberAnswers';

/** The name in `--config=a` and in `PYTHONPATH=a`. */
export const valueName = /^[\w-]+=/;

/**
 * Returns the full path that a word names, or null. On Windows, `\\name\folder` is left out, because
 * the owner's sign-in would be sent there.
 */
export function toPath(word: string, paths: PlatformPath = platformPaths): string | null {
  const isWindows = paths.sep === '\\';
  // Python also understands `~ann`.
  const fullPath = word.replace(/^(~|~[\w.-]+(?=[\\/])|\$HOME|\$\{HOME\})(?=[\\/]|$)/, homedir());
  // Many programs also know drives by the names that they have in Git's shell and in Linux on Windows.
  const path = isWindows
    ? fullPath.replace(/^[\\/](mnt[\\/])?([a-z])(?=[\\/]|$)/i, '$2:/')
    : fullPath;
  const isForeign = isWindows && /^[\\/]{2}/.test(path);
  return paths.isAbsolute(path) && !isForeign ? paths.resolve(path) : null;
}

/** Shells and many programs put the values of variables into a path, as in `$NOTES/May.txt`. */
export const expandVariables = (text: string, env: NodeJS.ProcessEnv): string =>
  text.replace(/\$\{?(\w+)\}?|%(\w+)%/g, (word, name, other) => env[name ?? other] ?? word);

export interface NamedPath {
  path: string;
  kind: 'folder' | 'file' | null;
}

const findKind = (path: string): Promise<NamedPath['kind']> =>
  stat(path).then(
    (stats) => (stats.isDirectory() ? 'folder' : 'file'),
    () => null,
  );

/** Where a full path begins in a text, also as in `-I/usr/include`. */
const pathStart = /(?:(?<![\w.~\\/-])|(?<=(?<![\w-])-\w))(~[\w.-]*|[a-z]:)?[\\/]/gi;
/** Longer than what systems open. */
const MAX_PATH_LENGTH = 5000;
/** Many programs apply a `..` also after a folder that does not exist. */
const detourAhead = /^[^\s'"]*[\\/]\.\.(?=[\\/])/;

/** Leaves out names of other computers, as in `https://a`, and what `//` and `/./` add to a path. */
const simplify = (text: string): string =>
  text
    .replace(/\$(HOME|\{HOME\})(?=[\\/])/g, '~')
    .replace(/\bfile:[\\/]*(?=\S)/gi, ' /')
    .replace(/:[\\/]{2}(?![\\/]|[a-z]:[\\/])/gi, ': ')
    .replace(/[\\/](\.?[\\/])+/g, '/')
    .replace(/(?<!\w)[\\/](?=[a-z]:[\\/])/gi, ' ');

export type ListNames = (folder: string) => Promise<string[]>;

/** Remembers the names in folders, because texts can name the same folder many times. */
export const createLister = (): ListNames =>
  rememberAnswers((folder) => readdir(folder).catch((): string[] => []));

/** Returns the longest path at the beginning of a text that exists, or else the shortest one. */
async function findLongestPath(
  text: string,
  listNames: ListNames,
): Promise<(NamedPath & { end: number }) | null> {
  let longest: (NamedPath & { end: number }) | null = null;
  for (const { index: end } of text.matchAll(/[^\w.~\\/-]|$/g)) {
    const path = toPath(text.slice(0, end));
    if (path === null) break;
    const kind = await findKind(path);
    if (kind || !longest) longest = { path, kind, end };
    if (detourAhead.test(text.slice(end))) continue;
    const beginning = basename(path).toLowerCase();
    const names = await listNames(dirname(path));
    if (!names.some((name) => name.toLowerCase().startsWith(beginning))) break;
  }
  return longest;
}

/**
 * Returns the full paths in a text. Names can contain blanks, and something else can follow, as in
 * `server.py:mcp`, `notes[all]` and `/home/ann/notes:/app`.
 */
export async function findPaths(text: string, listNames = createLister()): Promise<NamedPath[]> {
  const found: NamedPath[] = [];
  const plainText = simplify(text);
  let foundUntil = 0;
  for (const { index } of plainText.matchAll(pathStart)) {
    if (index < foundUntil) continue;
    const [line = ''] = plainText.slice(index, index + MAX_PATH_LENGTH).split('\n');
    const longest = await findLongestPath(line, listNames);
    if (!longest) continue;
    found.push({ path: longest.path, kind: longest.kind });
    foundUntil = index + longest.end;
  }
  return found;
}
