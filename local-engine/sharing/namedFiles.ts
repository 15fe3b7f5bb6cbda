import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import paths, { basename, dirname, extname, join, normalize, parse, resolve, sep } from 'node:path';
import { belongsToPrograms } from '../../src/engine/lentComputer';
import { isInside } from '../base/isInside';
import { localDisk } from '../integrations/computers/localDisk';
import { manifest } from '../integrations/connectors/programFolder';
import { createLister, findPaths, type ListNames, type NamedPath, toPath } from './findPaths';
import { findClosedName, type GuestFile } from './guestFileRules';
import { isForeignAddress } from './lentFolders';
import { listNames } from './readArguments';
import { rememberAnswers } from './rememberAnswers';

// Finds the files on this computer that the arguments of a call name. Nobody knows how a connected
// program reads its arguments, so everything counts that one could open.

/** Longer texts are contents, not names. */
const isPath = (text: string): boolean => text.length <= 5000 && !text.includes('\0');
/** Checking more would take minutes. */
const MAX_PATHS = 20_000;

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

const isPattern = (path: string): boolean => /[*?[{]/.test(path);

export interface NamedFile extends GuestFile {
  /** It stands somewhere in a longer text, such as a query. */
  isMentioned?: boolean;
}

async function findExisting(path: string): Promise<NamedFile | null> {
  const real = await findReal(path);
  return real === null ? null : { path: real, isFolder: (await disk.stat(real)).kind === 'dir' };
}

/** Notes also have a title, such as "Family Passwords" for `family-passwords.md`. */
const toTitle = (name: string): string => name.toLowerCase().replace(/[\s_-]+/g, ' ');

/** Returns the files that a name without an ending can mean: many programs add `.md` or `.db` themselves. */
async function findWithEnding(path: string, listFolder: ListNames): Promise<NamedFile[]> {
  const folder = dirname(path);
  const names = extname(path) ? [] : await listFolder(folder);
  const title = toTitle(basename(path));
  const own = names.filter((one) => toTitle(parse(one).name) === title);
  const files = await Promise.all(own.map((one) => findExisting(join(folder, one))));
  return files.filter((file) => file !== null);
}

/**
 * Returns what would be created first for a new file: for `fix/password`, this can be the folder
 * `fix`. Returns null if the text is no path.
 */
async function findNew(path: string): Promise<NamedFile | null> {
  if (isPattern(path)) {
    // As in `{.env,a}` and `[.]env`
    const hidden = path.split(/[[\]{},]+/).find((part) => part.startsWith('.'));
    return { path: hidden ? join(dirname(path), hidden) : path, isFolder: false, isNew: true };
  }
  let place = path;
  let folder = await findReal(dirname(place));
  while (!folder && dirname(place) !== place) {
    place = dirname(place);
    folder = await findReal(dirname(place));
  }
  // Nobody creates files beside the system's folders, but addresses such as `/login` look like them.
  if (!folder || dirname(folder) === folder) return null;
  const rest = path.slice(dirname(place).length + 1);
  if (belongsToPrograms(rest.replaceAll('\\', '/')))
    return { path: join(folder, rest), isFolder: false, isNew: true };
  const first = { path: join(folder, basename(place)), isNew: true };
  return { ...first, isFolder: place !== path };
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

const isDetour = (path: string): boolean => /(^|[\\/])\.\.([\\/]|$)/.test(path);

/** These new files do harm beside a program, because they are loaded without being named. */
const isLoaded = (path: string): boolean =>
  /(^|[\\/])(\.|\w+\.(py[cw]?|toml)$)/i.test(path) || manifest.test(basename(path));

/** Some programs name the files in their folder as `/May.txt`. */
const isFromElsewhere = (name: string): boolean =>
  /^[\\/]./.test(name) && !existsSync(sep + normalize(name).split(/[\\/]+/)[1]);

/** Browsers leave out line breaks and tabs in an address. */
const isFileAddress = (text: string): boolean => /\bfile:\S/i.test(text.replace(/[\t\r\n]/g, ''));

interface Call {
  input: Record<string, unknown>;
  /** Returns what else a text in the call can mean. */
  translate: (text: string) => string[];
  isReading: boolean;
  /** The folders in which the program may look for names. */
  folders: Set<string>;
  /** The folder in which the program starts. */
  start: string;
}

/** Throws if a call names something closed, although nobody knows in which folder its program looks for it. */
export function requireOpenNames({ input, isReading }: Pick<Call, 'input' | 'isReading'>): void {
  for (const { text, canBeNew } of listNames(input, isReading)) {
    const file = { path: resolve(sep, text), isFolder: false };
    const reason = canBeNew && findClosedName({ home: homedir(), linked: [] }, file);
    if (reason) throw new Error(reason);
  }
}

export async function findNamedFiles(call: Call): Promise<NamedFile[]> {
  const possiblyNew = new Set<string>();
  const titles = new Set<string>();
  const allNames = new Set<string>();
  for (const { text, canBeNew, isSearched } of listNames(call.input, call.isReading))
    for (const name of text ? [text, ...call.translate(text)] : []) {
      allNames.add(name);
      if (canBeNew) possiblyNew.add(name);
      if (!isSearched) titles.add(name);
    }
  const names = [...allNames];
  // A browser shows links there, which lead to every other file.
  if (names.some(isFileAddress))
    throw new Error('Addresses with “file:” are closed. Give the path of the file.');
  if (names.some((name) => isForeignAddress(name, [...call.folders], paths)))
    throw new Error('Other computers are closed.');
  const find = rememberAnswers(findExisting);
  const listFolder = createLister();
  const files = await findMentioned(names, call, { find, listFolder });
  const foundNames = new Set<string>();

  /** Returns the folder to which a path with this name leads, if there is one. */
  async function addFile(
    name: string,
    path: string,
    canBeNew: boolean,
  ): Promise<string | undefined> {
    // Some programs follow a link before they apply the `..` after it. Several lines are contents, unless
    // their argument names a file.
    const ways = [...new Set([resolve(path), path])].filter(
      (way) => isPath(way) && (possiblyNew.has(name) || !way.includes('\n')),
    );
    const found = await Promise.all(
      ways.map(async (way) => (await find(way)) ?? (canBeNew ? findNew(way) : null)),
    );
    const existing = found.filter((file) => file !== null);
    const others = titles.has(name) ? await findWithEnding(resolve(path), listFolder) : [];
    files.push(...existing, ...others);
    if (existing.length + others.length > 0) foundNames.add(name);
    return existing.find(({ isFolder, isNew }) => isFolder && !isNew)?.path;
  }

  // One argument can name a folder, and others a folder in it and a file there.
  const bases = new Set(call.folders);
  let hasFolder = false;
  for (const name of names) {
    const path = toPath(name);
    if (!path || !(await addFile(name, resolve(name) === path ? name : path, true))) continue;
    bases.add(path);
    hasFolder = true;
  }
  // With a folder in the call, `.` means that folder, which counts by itself.
  const shortNames = names.filter((name) =>
    toPath(name) ? isFromElsewhere(name) : name !== '.' || !hasFolder,
  );
  // Such as a path in a container, whose new file is found by its other name
  const isTranslated = (name: string) =>
    toPath(name) !== null && call.translate(name).some((other) => other !== name);
  // This also goes through the folders that it finds.
  for (const base of bases) {
    if (names.length * bases.size > MAX_PATHS) throw new Error('This call names too many files.');
    const addName = async (name: string) => {
      const canBeNew =
        isDetour(name) || (!call.isReading && possiblyNew.has(name) && !isTranslated(name));
      const folder = await addFile(name, base + sep + name, canBeNew);
      if (folder && (!isDetour(name) || call.folders.has(base))) bases.add(folder);
    };
    await Promise.all(shortNames.map(addName));
  }
  // What a tool saves under a name that it does not find, it saves where its program works.
  const base = [...call.folders].find((folder) => folder !== call.start);
  const isNewFile = (name: string) =>
    possiblyNew.has(name) && /^(?!https?:).*\.\w+$/i.test(name) && !foundNames.has(name);
  for (const name of call.isReading && base ? shortNames.filter(isNewFile) : [])
    files.push({ path: resolve(`${base}`, name), isFolder: false, isNew: true });
  return [...new Map(files.map((file) => [file.path, file])).values()];
}

/** Where a path begins that leads out of the folder in which a program starts. */
const detour = /(?<![\w.\\/-])\.\.[\\/]/g;

/** Returns the files in longer texts, such as a query with `ATTACH '/home/ann/a.db'`. */
async function findMentioned(
  texts: string[],
  { start, isReading }: Call,
  { find, listFolder }: { find: typeof findExisting; listFolder: ListNames },
): Promise<NamedFile[]> {
  const found = new Map<string, NamedPath['kind']>();
  for (const text of texts)
    for (const { path, kind } of await findPaths(
      text.replace(detour, `${start}${sep}$&`),
      listFolder,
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
