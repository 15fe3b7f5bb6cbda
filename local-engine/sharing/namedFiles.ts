import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import paths, { basename, dirname, join, normalize, resolve, sep } from 'node:path';
import { belongsToPrograms } from '../../src/engine/lentComputer';
import { isRecord } from '../base/http/input';
import { isInside } from '../base/isInside';
import { parseJson } from '../base/parseJson';
import { localDisk } from '../integrations/computers/localDisk';
import { createLister, findPaths, type NamedPath, toPath, valueName } from './findPaths';
import { findClosedName, type GuestFile } from './guestFileRules';
import { isForeignAddress } from './lentFolders';
import { rememberAnswers } from './rememberAnswers';

// Finds the files on this computer that the arguments of a call name. Nobody knows how a connected
// program reads its arguments, so everything counts that one could open.

/** Longer texts and those with several lines are contents, not names. */
const MAX_PATH_LENGTH = 5000;
/** Checking more would take minutes. */
const MAX_PATHS = 20_000;

export const disk = localDisk(homedir());

/**
 * Arguments whose words name no file that is opened: what is written, as in `newText`, and what a
 * search leaves out.
 */
const wordField =
  /^(text|content|message|comment|body|description|title|label|tag|element|observation|str|string)s?$/i;
const isWordField = (field: string): boolean =>
  wordField.test(field.split(/[_-]|(?=[A-Z])/).at(-1) ?? '') || /exclude|ignore/i.test(field);

/**
 * Returns the texts in the arguments of a call that can name files. Python servers also take a list
 * that is written as a text.
 */
function listNames(value: unknown, hasWords = false): string[] {
  if (Array.isArray(value)) return value.flatMap((part) => listNames(part, hasWords));
  if (isRecord(value))
    return Object.entries(value).flatMap(([field, part]) =>
      isWordField(field) ? listNames(part, true) : [field, ...listNames(part)],
    );
  if (hasWords) return [];
  // Programs themselves remove blanks and quotation marks around a path.
  const text = String(value ?? '')
    .trim()
    .replace(/^["']|["']$/g, '');
  const list = /^[[{]/.test(text) ? parseJson(text) : null;
  return list ? listNames(list) : [text, text.replace(valueName, '')];
}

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

async function findExisting(path: string): Promise<NamedFile | null> {
  const real = await findReal(path);
  return real === null ? null : { path: real, isFolder: (await disk.stat(real)).kind === 'dir' };
}

/**
 * Returns what would be created first for a new file: for `fix/password`, this can be the folder
 * `fix`. Returns null if the text is no path.
 */
async function findNew(path: string): Promise<NamedFile | null> {
  // A pattern can mean closed files.
  if (/[*?[{]/.test(path)) return { path, isFolder: false };
  let place = path;
  let folder = await findReal(dirname(place));
  while (!folder && dirname(place) !== place) {
    place = dirname(place);
    folder = await findReal(dirname(place));
  }
  // Nobody creates files beside the system's folders, but addresses such as `/login` look like them.
  if (!folder || dirname(folder) === folder) return null;
  const rest = path.slice(dirname(place).length + 1);
  if (!belongsToPrograms(rest.replaceAll('\\', '/')))
    return { path: join(folder, basename(place)), isFolder: place !== path, isNew: true };
  // No program looks for a file that is called like a sentence.
  return /\s/.test(rest) ? null : { path: join(folder, rest), isFolder: false, isNew: true };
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

/** Returns whether a relative path can be that of a new file, and not a number, an address or a sentence. */
const isFileName = (path: string): boolean =>
  !/:|^[\d.]+$/.test(path) && (/[\\/]/.test(path) || (path.includes('.') && !/\s/.test(path)));

/** Beside a program only these new files do harm, because they are loaded without being named. */
const isLoaded = (path: string): boolean =>
  belongsToPrograms(path.replaceAll('\\', '/')) || /(^|[\\/])\w+\.(py[cw]?|toml)$/i.test(path);

/** Some programs name the files in their folder as `/May.txt`. */
const isFromElsewhere = (name: string): boolean =>
  /^[\\/][^\\/]/.test(name) && !existsSync(sep + name.split(/[\\/]/)[1]);

interface Call {
  input: Record<string, unknown>;
  /** Returns what else a text in the call can mean. */
  translate: (text: string) => string[];
  isReading: boolean;
  /** The folders on which the program works, and whether guests may write in each. */
  folders: Map<string, boolean>;
  /** The folder in which the program starts. */
  start: string;
}

/**
 * Returns whether a call can change a file although nobody knows in which folder its program looks for
 * names. Throws if a name alone is closed.
 */
export function canChangeUnknown({ input, isReading }: Pick<Call, 'input' | 'isReading'>): boolean {
  const names = listNames(input).filter((name) => !/[\s?]/.test(name) && isFileName(name));
  for (const name of names) {
    const file = { path: resolve(sep, name), isFolder: false };
    const reason = findClosedName({ home: sep, linked: [] }, file);
    if (reason) throw new Error(reason);
  }
  return !isReading && names.length > 0;
}

export async function findNamedFiles(call: Call): Promise<NamedFile[]> {
  const texts = listNames(call.input).filter(Boolean);
  const names = [...new Set(texts.flatMap((text) => [text, ...call.translate(text)]))];
  const isForeign = (name: string) =>
    isForeignAddress(name.replace(/^file:/i, ''), [...call.folders.keys()], paths);
  if (names.some(isForeign)) throw new Error('Other computers are closed.');
  // One argument can name a folder, and another one a file in it.
  const named = await findFolders(names.flatMap((name) => toPath(name) ?? []));
  const bases = new Map([...call.folders, ...[...named.keys()].map((one) => [one, true] as const)]);
  if (names.length * bases.size > MAX_PATHS) throw new Error('This call names too many files.');

  function listPlaces(name: string): { path: string; canBeNew: boolean }[] {
    const fullPath = toPath(name);
    const full = fullPath
      ? [{ path: resolve(name) === fullPath ? name : fullPath, canBeNew: true }]
      : [];
    if (fullPath && !isFromElsewhere(name)) return full;
    // With a folder in the call, this means that folder, which counts by itself.
    if (name === '.' && named.size > 0) return [];
    const isDetour = /(^|[\\/])\.\.([\\/]|$)/.test(name);
    const start = isDetour ? [[call.start, true] as const] : [];
    const shortName = normalize(name);
    const canBeNew = isDetour || (!call.isReading && isFileName(shortName));
    const places = [...bases, ...start].map(([base, isOpen]) => ({
      path: base + sep + name,
      canBeNew: canBeNew && (isOpen || isLoaded(shortName)),
    }));
    return [...full, ...places];
  }

  const find = rememberAnswers(findExisting);
  const places = names.flatMap(listPlaces).flatMap(({ path: written, canBeNew }) =>
    // Some programs follow a link before they apply the `..` after it.
    [...new Set([resolve(written), written])]
      .filter((path) => path.length <= MAX_PATH_LENGTH && !/[\n\0]/.test(path))
      .map(async (path) => (await find(path)) ?? (canBeNew ? findNew(path) : null)),
  );
  const files = (await Promise.all(places)).filter((file) => file !== null);
  const mentioned = await findMentioned(names, call, find);
  return [...new Map([...mentioned, ...files].map((file) => [file.path, file])).values()];
}

/** Browsers also leave out line breaks and tabs in an address, and read `\` as `/`. */
const decodeAddress = (text: string): string =>
  text
    .replace(/[\t\r\n]/g, '')
    .replaceAll('\\', '/')
    .replace(/(%[\da-f]{2})+/gi, (letters) => {
      try {
        return decodeURIComponent(letters);
      } catch {
        return letters;
      }
    });

/** Where a path begins that leads out of the folder in which a program starts. */
const detour = /(?<![\w.\\/-])\.\.[\\/]/g;

/** Returns the files in longer texts, such as a query with `ATTACH '/home/ann/a.db'`. */
async function findMentioned(
  texts: string[],
  { start, isReading }: Call,
  find: typeof findExisting,
): Promise<NamedFile[]> {
  const listNames = createLister();
  const found = new Map<string, NamedPath['kind']>();
  for (const text of new Set(texts.flatMap((one) => [one, decodeAddress(one)])))
    for (const { path, kind } of await findPaths(
      text.replace(detour, `${start}${sep}$&`),
      listNames,
    ))
      found.set(path, kind);
  // Scripts often name files such as `../data/a.csv`, but they run elsewhere.
  const canBeNew = (path: string) =>
    !isReading && (isLoaded(basename(path)) || !isInside(path, dirname(dirname(start))));
  const files: NamedFile[] = [];
  for (const [path, kind] of found) {
    const file = kind ? await find(path) : canBeNew(path) ? await findNew(path) : null;
    if (file) files.push({ ...file, isMentioned: true });
  }
  return files;
}
