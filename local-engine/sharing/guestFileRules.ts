import type { Dirent } from 'node:fs';
import { readdir, realpath } from 'node:fs/promises';
import { dirname, join, posix, resolve } from 'node:path';
import { belongsToPrograms, isSystemFolder } from '../../src/engine/lentComputer';
import { isInside, isWindowsPath, toUniformPath } from '../base/isInside';
import type { Workspace } from '../context';
import type { Disk } from '../integrations/computers/sharedFolder';
import type { LastingYes } from './grants';
import { isInstalledPackage } from './installedPackages';
import { rememberAnswers } from './rememberAnswers';
import { isPasswordFile } from './secretFiles';

// What guests may do with the files on the owner's computer, whatever is lent to them:
//
// 1. What programs store for themselves is closed, also where a link such as `~/.bashrc` leads, and so
//    are files with passwords or private keys, and the data of a Tolva.
// 2. The system's folders are closed for writing unless exactly one in them is lent, and so are
//    installed packages and Tolva itself.
// 3. The owner is asked about each change in a lent folder that contains the home folder, and about what
//    moves a folder around closed files.
// 4. Everywhere else the owner says once for good whether a trusted guest may write in a lent folder.
//
// `lentPrograms.ts` applies the first two rules to what a guest asks a lent program for.

export const PRIVATE = 'Passwords and keys are closed.';
export const OF_PROGRAMS =
  'Names that begin with a dot and other folders of programs are closed: settings and keys are there.';
const OF_SYSTEM = 'Folders of the system and installed packages are closed for writing.';
const TOLVA = 'Tolva itself is closed for writing.';

/** Returns whether a path leads to a folder of the system or to installed packages. */
export function belongsToSystem(path: string): boolean {
  // Linux on Windows finds its drives there.
  const way = toUniformPath(path).replace(/^\/mnt\/([a-z])(?=\/)/, '/$1:');
  const isWindows = isWindowsPath(path) || isWindowsPath(way);
  const names = way.split('/');
  return (
    isSystemFolder(way) ||
    names.includes('node_modules') ||
    (isWindows && names.some((name) => /^(windows)?powershell$/.test(name)))
  );
}

/** Where the system looks for what it runs. */
const startFolder =
  /^\/(boot|dev|proc|sys)\/|(?<!^\/var)\/(etc|s?bin|lib\d*|cron[^/]*|systemd|launch(agents|daemons)|startup|(windows)?powershell)(\/|$)/;

/**
 * Returns whether guests cannot write a path because of the system. Folders such as `/opt/shop` and
 * `/usr/share/nginx/html` are open if the owner has lent exactly them or a folder in them.
 */
export function isClosedBySystem(path: string, lent: string[]): boolean {
  const isMeant = (folder: string) =>
    belongsToSystem(posix.dirname(toUniformPath(folder))) &&
    !startFolder.test(toUniformPath(folder));
  const isInstalled = toUniformPath(path).split('/').includes('node_modules');
  return belongsToSystem(path) && (isInstalled || !lent.some(isMeant));
}

/** The disk on which the guest works. */
export interface GuestPlace {
  disk: Disk;
  /** The real path of the owner's home folder there. */
  home: string;
  /** What links with closed names lead to, as uniform paths: `~/.bashrc` may be a link. */
  linked: string[];
  /** Returns the folder, or the nearest one above it, that holds this file, or null. */
  findFolderWith: (file: string, folder: string) => Promise<string | null>;
  /** Returns the names in a folder, as uniform paths, or null if it cannot be read. */
  listNames: (folder: string) => Promise<string[] | null>;
}

export interface GuestFile {
  /** The real path, with all links resolved. */
  path: string;
  isFolder: boolean;
  /** It does not exist yet, so it holds no passwords either. */
  isNew?: boolean;
}

/** Like `isInside()`, for uniform paths. */
const isBelow = (way: string, folder: string): boolean =>
  way === folder || way.startsWith(folder.endsWith('/') ? folder : `${folder}/`);

function createFolderSearch({ paths, stat }: Disk): GuestPlace['findFolderWith'] {
  const isFile = rememberAnswers((path) =>
    stat(path).then(
      ({ kind }) => kind !== 'dir',
      () => false,
    ),
  );
  return async function findFolderWith(file, folder): Promise<string | null> {
    const parent = paths.dirname(folder);
    const [isHere, above] = await Promise.all([
      isFile(paths.join(folder, file)),
      parent === folder ? null : findFolderWith(file, parent),
    ]);
    return isHere ? folder : above;
  };
}

/**
 * Returns whether a path is in a folder that holds this file. The file itself counts before it
 * exists: by creating it, a guest would close the folder to everybody.
 */
async function isInFolderWith(
  file: string,
  { disk, findFolderWith }: GuestPlace,
  { path, isFolder }: GuestFile,
): Promise<boolean> {
  const folder = isFolder ? path : disk.paths.dirname(path);
  const isFileItself = !isFolder && toUniformPath(path).endsWith(toUniformPath(`/${file}`));
  return isFileItself || (await findFolderWith(file, folder)) !== null;
}

/** Returns why a name alone closes a file or folder to guests, or null. */
export function findClosedName(
  { home, linked }: Pick<GuestPlace, 'home' | 'linked'>,
  { path, isFolder, isNew = false }: GuestFile,
): string | null {
  const [way, homeWay] = [path, home].map(toUniformPath) as [string, string];
  const names = way.split('/');
  // On Windows, `x.env::$DATA` is another name of `x.env`, and so is `x.env.` with dots or blanks at
  // its end.
  if (isWindowsPath(path) && names.slice(2).some((name) => /:|[. ]$/.test(name))) return PRIVATE;
  const fromHome = isBelow(way, homeWay) ? posix.join('~', posix.relative(homeWay, way)) : way;
  if (belongsToPrograms(fromHome) || linked.some((one) => isBelow(way, one))) return OF_PROGRAMS;
  return !isFolder && !isNew && isPasswordFile(names) ? PRIVATE : null;
}

/** Returns where a path leads, also if nothing is there yet: a guest could create it. */
export async function findTarget(disk: Disk, path: string, maxLinks = 10): Promise<string> {
  const { dirname, join, basename, resolve } = disk.paths;
  const real = await disk.resolve(path).catch(() => null);
  if (real !== null || dirname(path) === path || maxLinks === 0) return real ?? path;
  const link = await disk.readLink(path).catch(() => null);
  return link === null
    ? join(await findTarget(disk, dirname(path), maxLinks), basename(path))
    : findTarget(disk, resolve(dirname(path), link), maxLinks - 1);
}

/** More would take too long before each call. */
const MAX_LISTED_FOLDERS = 1000;

/** Returns the links in folders on this computer and below, the upper ones first. */
async function findLinks(folders: string[]): Promise<string[]> {
  const links: string[] = [];
  const list = async (folder: string) => {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const listPaths = (isWanted: (entry: Dirent) => boolean) =>
      entries.filter(isWanted).map(({ name }) => join(folder, name));
    for (const link of listPaths((entry) => entry.isSymbolicLink())) links.push(link);
    return listPaths((entry) => entry.isDirectory());
  };
  let next = folders;
  for (let left = MAX_LISTED_FOLDERS; left > 0 && next.length > 0; ) {
    const listed = next.slice(0, left);
    left -= listed.length;
    next = (await Promise.all(listed.map(list))).flat();
  }
  return links;
}

/**
 * Reads where the home folder is, and where the links of programs lead: those in it and in `~/.config`,
 * and on this computer also those in `~/.ssh`, `~/.claude/commands` and the like. A server would need too
 * long for these.
 */
export async function findPlace(
  disk: Disk,
  homeFolder: string,
  isServer = false,
): Promise<GuestPlace> {
  const home = (await disk.resolve(homeFolder)) ?? homeFolder;
  const { join } = disk.paths;
  const listClosed = async (folder: string) => {
    const entries = await disk.list(folder).catch(() => []);
    return entries
      .map(({ name, kind }) => ({ kind, path: join(folder, name) }))
      .filter(({ path }) => findClosedName({ home, linked: [] }, { path, isFolder: false }));
  };
  const entries = (await Promise.all([home, join(home, '.config')].map(listClosed))).flat();
  const folders = entries.filter(({ kind }) => kind === 'dir').map(({ path }) => path);
  const links = entries.filter(({ kind }) => kind === 'other').map(({ path }) => path);
  if (!isServer) links.push(...(await findLinks(folders)));
  const targets = await Promise.all(links.map((path) => findTarget(disk, path)));
  const linked = targets
    .map(toUniformPath)
    .filter((target) => !isBelow(toUniformPath(home), target));
  const listNames = rememberAnswers((folder) =>
    disk.list(folder).then(
      (listed) => listed.map(({ name }) => toUniformPath(name)),
      () => null,
    ),
  );
  return { disk, home, linked, findFolderWith: createFolderSearch(disk), listNames };
}

/** Returns the path of a new file, or of the nearest folder above it, that exists. */
async function findExistingPart(disk: Disk, path: string): Promise<string> {
  const above = disk.paths.dirname(path);
  const exists = above === path || (await disk.stat(path).then(Boolean, () => false));
  return exists ? path : findExistingPart(disk, above);
}

/**
 * Returns whether a path has a name that its folder does not list: on Windows, `ENV~1` is a short name of
 * `.env`, and for a Mac, a long s is an s. Elsewhere, plain names count as listed: large folders on a server
 * take long.
 */
async function hasOtherName(place: GuestPlace, path: string): Promise<boolean> {
  const { disk, listNames } = place;
  const folder = disk.paths.dirname(path);
  if (folder === path || !(isWindowsPath(path) || /[^ -}]/.test(path))) return false;
  const names = await listNames(folder);
  const isListed = names?.includes(toUniformPath(disk.paths.basename(path))) ?? true;
  return !isListed || hasOtherName(place, folder);
}

/** Throws if guests can neither read nor write a file or folder. */
export async function requireOpen(place: GuestPlace, file: GuestFile): Promise<void> {
  const reason = findClosedName(place, file);
  if (reason) throw new Error(reason);
  const existing = file.isNew ? await findExistingPart(place.disk, file.path) : file.path;
  if (await hasOtherName(place, existing))
    throw new Error('This is closed. Give each name as its folder lists it.');
  // Git takes every folder with a `HEAD` for a repository, and runs what its `config` names.
  const [isData, isRepository] = await Promise.all(
    ['tolva.db', 'HEAD'].map((name) => isInFolderWith(name, place, file)),
  );
  if (isData) throw new Error(PRIVATE);
  if (isRepository) throw new Error(OF_PROGRAMS);
}

/** Returns from where this Tolva runs and where its data lie, as uniform paths. */
export const findTolva = ({ settings }: Pick<Workspace, 'settings'>): Promise<string[]> => {
  const { dataFolder, clientFolder, readerPath, runnerPath } = settings;
  const folders = [dataFolder, clientFolder, dirname(readerPath), dirname(runnerPath)];
  return Promise.all(
    folders.map(async (one) => toUniformPath(await realpath(one).catch(() => resolve(one)))),
  );
};

/**
 * What the owner is asked about a change, also if they trust the guest: whether to allow this for good, or
 * this change alone if it is empty.
 */
export type ChangeQuestion = LastingYes;

interface WriteScope {
  /** The answer of `findTolva()`. */
  tolva: string[];
  /** The lent folders that contain the file. */
  lent: string[];
  /** The server with the file, or null if it is on this computer. */
  serverId: string | null;
  /** The folders there in which the guest may write. */
  codeFolders: string[];
}

/** Throws if guests can never write a file. */
export async function requireWritable(
  place: GuestPlace,
  file: GuestFile,
  { tolva, lent }: Pick<WriteScope, 'tolva' | 'lent'>,
): Promise<void> {
  if (isClosedBySystem(file.path, lent) || (await isInstalledPackage(place, file)))
    throw new Error(OF_SYSTEM);
  const way = toUniformPath(file.path);
  const isTolva =
    tolva.some((folder) => isBelow(way, folder)) ||
    (await isInFolderWith('dist/engine/main.js', place, file));
  if (isTolva) throw new Error(TOLVA);
}

/**
 * Returns whether closed files lie in a folder. Who names it can move it away with everything in it, and put
 * another one in its place. A new name can be that of a folder too.
 */
export function isAroundClosed(
  { linked }: GuestPlace,
  { path, isFolder, isNew = false }: GuestFile,
  tolva: string[],
): boolean {
  const way = toUniformPath(path);
  return (isFolder || isNew) && [...tolva, ...linked].some((one) => isBelow(one, way));
}

/** Throws if guests can never write a file. Returns null if the owner need not be asked. */
export async function findChangeQuestion(
  place: GuestPlace,
  file: GuestFile,
  { tolva, lent, serverId, codeFolders }: WriteScope,
): Promise<ChangeQuestion | null> {
  await requireWritable(place, file, { tolva, lent });
  const { path } = file;
  const { paths } = place.disk;
  const home = toUniformPath(place.home);
  const folders = lent.filter((folder) => !isBelow(home, toUniformPath(folder)));
  const [smallest] = folders.sort((one, other) => other.length - one.length);
  if (smallest === undefined) return {};
  const isAllowed = codeFolders.some((folder) => isInside(path, folder, paths));
  return isAllowed ? null : { codeFolder: { path: smallest, serverId } };
}
