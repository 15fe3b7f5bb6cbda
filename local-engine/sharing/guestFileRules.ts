import { type PlatformPath, posix } from 'node:path';
import { belongsToPrograms } from '../../src/engine/lentComputer';
import { isInside, isWindowsPath, toUniformPath } from '../base/isInside';
import type { Disk } from '../integrations/computers/sharedFolder';
import type { RunningFiles } from './runningFiles';

// What guests may do with the files on the owner's computer, whatever is lent to them:
//
// 1. What programs store for themselves is closed, also where a link such as `~/.bashrc` leads, and so
//    are files with passwords or private keys, and the data of a Tolva.
// 2. The system's folders are closed for writing, and so are installed packages.
// 3. The projects from which Tolva and connected programs run are closed for writing.
// 4. The owner is asked about each change in a lent folder that contains the home folder, and about
//    files directly in a folder above such a project.
//
// `lentPrograms.ts` applies the same rules to what a guest asks a lent program for.

const PRIVATE = 'Passwords and keys are closed.';
const OF_PROGRAMS =
  'Names that begin with a dot and other folders of programs are closed: settings and keys are there.';
const OF_SYSTEM = 'Folders of the system and installed packages are closed for writing.';
const RUNNING = 'Tolva itself and the programs that it runs are closed for writing.';

const document = '(\\.(csv|docx?|ini|json|md|odt|pdf|toml|txt|xlsx?|ya?ml))?';
/** Files that hold passwords or keys by their names. Folders with such names are open. */
const passwordFile = new RegExp(
  `^(${[
    `(.*[^a-zа-я])?(passwords|пароли)[^a-zа-я]*${document}`,
    `(credentials|secrets|password|passwd|token|logins)${document}|client_secret.*\\.json`,
    '.*\\.(env|jks|kdbx?|keystore|p12|pfx|tfstate)|master\\.key|wp-config\\.php',
    'kubeconfig|_netrc|g?shadow',
  ].join('|')})(~|\\.(bak|old|orig|save))*$`,
);

const privateKey =
  /-----(BEGIN|END) [A-Z ]{0,20}PRIVATE KEY|^PuTTY-User-Key-File|AGE-SECRET-KEY-1|^PrivateKey ?=/m;

/** Returns whether a text contains a private key, which is closed under any name. */
export const hasPrivateKey = (text: string): boolean => privateKey.test(text);

const systemFolder = new RegExp(
  `^(/private)?/(${[
    'bin|boot|dev|etc|lib[^/]*|nix|opt|proc|run(?!/media/)|sbin|snap|sys|usr',
    'var/(at|cache|cron|db|lib|run|spool)|applications|library|system',
  ].join('|')})(/|$)`,
);
const windowsFolder =
  /^\/[a-z]:\/(windows|program files[^/]*|programdata)(\/|$)|\/(windows)?powershell(\/|$)/;

/** Returns whether a path leads to a folder of the system or to installed packages. */
export function belongsToSystem(path: string): boolean {
  const way = toUniformPath(path);
  const folder = isWindowsPath(path) ? windowsFolder : systemFolder;
  return folder.test(way) || way.split('/').includes('node_modules');
}

/** The disk on which the guest works. */
export interface GuestPlace {
  disk: Disk;
  /** The real path of the owner's home folder there. */
  home: string;
  /** What links with closed names lead to, as uniform paths: `~/.bashrc` may be a link. */
  linked: string[];
}

export interface GuestFile {
  /** The real path, with all links resolved. */
  path: string;
  isFolder: boolean;
}

const isBelow = (way: string, folder: string): boolean => isInside(way, folder, posix);

const listAncestors = (path: string, paths: PlatformPath): string[] => {
  const parent = paths.dirname(path);
  return parent === path ? [path] : [path, ...listAncestors(parent, paths)];
};

/**
 * Returns whether a path is in a folder that holds this file. The file itself counts before it
 * exists: by creating it, a guest would close the folder to everybody.
 */
async function isInFolderWith(file: string, { paths, stat }: Disk, path: string): Promise<boolean> {
  const places = listAncestors(path, paths).map((folder) => paths.join(folder, file));
  if (places.some((place) => toUniformPath(place) === toUniformPath(path))) return true;
  const isFile = (place: string) =>
    stat(place).then(
      ({ kind }) => kind !== 'dir',
      () => false,
    );
  return (await Promise.all(places.map(isFile))).includes(true);
}

/** Returns why a name alone closes a file or folder to guests, or null. */
export function findClosedName(
  { home, linked }: Pick<GuestPlace, 'home' | 'linked'>,
  { path, isFolder }: GuestFile,
): string | null {
  const [way, homeWay] = [path, home].map(toUniformPath) as [string, string];
  const names = way.split('/');
  // On Windows, `x.env::$DATA` is another name of `x.env`, and so is `x.env.` with dots or blanks at
  // its end.
  if (isWindowsPath(path) && names.slice(2).some((name) => /:|[. ]$/.test(name))) return PRIVATE;
  const fromHome = isBelow(way, homeWay) ? `~${way.slice(homeWay.length)}` : way;
  if (belongsToPrograms(fromHome) || linked.some((one) => isBelow(way, one))) return OF_PROGRAMS;
  return !isFolder && passwordFile.test(names.at(-1) ?? '') ? PRIVATE : null;
}

/** Reads where the home folder is, and which links in it and in `~/.config` have closed names. */
export async function findPlace(disk: Disk, homeFolder: string): Promise<GuestPlace> {
  const home = (await disk.resolve(homeFolder)) ?? homeFolder;
  const listLinks = async (folder: string) => {
    const entries = await disk.list(folder).catch(() => []);
    return entries
      .filter(({ kind }) => kind === 'other')
      .map(({ name }) => disk.paths.join(folder, name))
      .filter((path) => findClosedName({ home, linked: [] }, { path, isFolder: false }));
  };
  const links = [
    ...(await listLinks(home)),
    ...(await listLinks(disk.paths.join(home, '.config'))),
  ];
  const targets = await Promise.all(links.map((link) => disk.resolve(link).catch(() => null)));
  const linked = targets
    .filter((target) => target !== null)
    .map(toUniformPath)
    .filter((target) => !isBelow(toUniformPath(home), target));
  return { disk, home, linked };
}

/** Throws if guests can neither read nor write a file or folder. */
export async function requireOpen(place: GuestPlace, file: GuestFile): Promise<void> {
  const reason = findClosedName(place, file);
  if (reason) throw new Error(reason);
  if (await isInFolderWith('tolva.db', place.disk, file.path)) throw new Error(PRIVATE);
  // Git takes every folder with a `HEAD` for a repository, and runs what its `config` names.
  if (await isInFolderWith('HEAD', place.disk, file.path)) throw new Error(OF_PROGRAMS);
}

/**
 * Throws if guests can never write a file. Returns whether the owner must be asked, also about a
 * guest whom they trust. `lent` names the lent folders that contain the file.
 */
export async function isOwnerAskedToWrite(
  { projects, others }: RunningFiles,
  place: GuestPlace,
  { path, isFolder }: GuestFile,
  lent: string[],
): Promise<boolean> {
  if (belongsToSystem(path)) throw new Error(OF_SYSTEM);
  const way = toUniformPath(path);
  const home = toUniformPath(place.home);
  const holdsHome = (folder: string) => isBelow(home, toUniformPath(folder));
  const closed = [...projects, ...others].filter((folder) => !holdsHome(folder));
  const isRunning =
    closed.some((folder) => isBelow(way, folder)) ||
    (await isInFolderWith('dist/engine/main.js', place.disk, path));
  if (isRunning) throw new Error(RUNNING);

  const isAbove = (project: string) => isBelow(project, isFolder ? way : posix.dirname(way));
  // A program in the home folder itself may load files from any folder there.
  const isBeside = (project: string) => holdsHome(project) && isBelow(way, project);
  return (
    (lent.length > 0 && lent.every(holdsHome)) ||
    projects.some((project) => isAbove(project) || isBeside(project))
  );
}
