import { posix } from 'node:path';
import { belongsToPrograms } from '../../src/engine/lentComputer';
import { isInside, isWindowsPath, toUniformPath } from '../base/isInside';
import type { Disk, DiskEntry } from '../integrations/computers/sharedFolder';
import type { RunningFiles } from './runningFiles';

// What guests may do with the files on the owner's computer, whatever is lent to them:
//
// 1. What programs store for themselves is closed, also where a link such as `~/.bashrc` leads, and so
//    are files with passwords or private keys, and the data of a Tolva.
// 2. The system's folders are closed for writing unless exactly one in them is lent, and so are
//    installed packages.
// 3. The projects from which Tolva and connected programs run are closed for writing.
// 4. The owner is asked about each change in a lent folder that contains the home folder, in a folder
//    that a program may run, and about files directly in a folder above such a project.
//
// `lentPrograms.ts` applies the same rules to what a guest asks a lent program for.

const PRIVATE = 'Passwords and keys are closed.';
const OF_PROGRAMS =
  'Names that begin with a dot and other folders of programs are closed: settings and keys are there.';
const OF_SYSTEM = 'Folders of the system and installed packages are closed for writing.';
const RUNNING = 'Tolva itself and the programs that it runs are closed for writing.';

const data = '(\\.(csv|docx?|ini|json|odt|pdf|toml|txt|xlsx?|ya?ml))?';
/** Files that hold passwords or keys by their names. Folders with such names are open. */
const passwordFile = new RegExp(
  `^(${[
    `(.*[^a-zа-я])?(passwords|пароли)([^a-zа-я]*(copy|копия)?[^a-zа-я]*)(\\.md|${data})`,
    `(credentials|secrets|password|passwd|token|logins)${data}|client_secret.*\\.json`,
    '.*(_credentials|accesskeys)\\.csv|.*\\.(env|jks|kdbx?|keystore|p12|pfx|tfstate)',
    '(master|production)\\.key|wp-config\\.php|kubeconfig|_netrc|g?shadow',
  ].join('|')})(~|\\.(bak|backup|old|orig|save))*$`,
);

/** Code and instructions often mention the marks of a key without a key between them. */
const privateKeys = [
  /-----BEGIN [A-Z ]{0,20}PRIVATE KEY-----(?=[\s\S]{0,200}[\w+/]{40})/,
  /-----END [A-Z ]{0,20}PRIVATE KEY(?<=[\w+/]{40}[\s\S]{0,130})/,
  /^PuTTY-User-Key-File|AGE-SECRET-KEY-1|(^PrivateKey ?=|client-key-data:) ?[\w+/]{40}/m,
];

/** Returns whether a text contains a private key, which is closed under any name. */
export const hasPrivateKey = (text: string): boolean => privateKeys.some((key) => key.test(text));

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

/** Where the system looks for what it runs. */
const startFolder =
  /^\/(boot|dev|proc|sys)\/|(?<!^\/var)\/(etc|s?bin|lib\d*|cron[^/]*|systemd|launch(agents|daemons)|startup|(windows)?powershell)(\/|$)/;

/**
 * Returns whether guests cannot write a path because of the system. Folders such as `/opt/shop` and
 * `/usr/share/nginx/html` are open if the owner has lent exactly them or a folder in them.
 */
export function isClosedBySystem(path: string, lent: string[]): boolean {
  const isMeant = (folder: string) =>
    belongsToSystem(posix.dirname(toUniformPath(folder))) && !startFolder.test(toUniformPath(path));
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
  /** Returns whether a folder or one above it holds this file. */
  isBelowFile: (folder: string, file: string) => Promise<boolean>;
}

export interface GuestFile {
  /** The real path, with all links resolved. */
  path: string;
  isFolder: boolean;
  /** It does not exist yet, so it holds no passwords either. */
  isNew?: boolean;
}

const isBelow = (way: string, folder: string): boolean => isInside(way, folder, posix);

/** Remembers the answers, because one call can name thousands of files in a folder. */
function createFileSearch({ paths, stat }: Disk): GuestPlace['isBelowFile'] {
  const answers = new Map<string, Promise<boolean>>();
  const isFile = (path: string) =>
    stat(path).then(
      ({ kind }) => kind !== 'dir',
      () => false,
    );
  return function isBelowFile(folder, file): Promise<boolean> {
    const path = paths.join(folder, file);
    const parent = paths.dirname(folder);
    const isAbove = () => (parent === folder ? false : isBelowFile(parent, file));
    const answer =
      answers.get(path) ??
      Promise.all([isFile(path), isAbove()]).then((places) => places.includes(true));
    answers.set(path, answer);
    return answer;
  };
}

/**
 * Returns whether a path is in a folder that holds this file. The file itself counts before it
 * exists: by creating it, a guest would close the folder to everybody.
 */
async function isInFolderWith(
  file: string,
  { disk, isBelowFile }: GuestPlace,
  { path, isFolder }: GuestFile,
): Promise<boolean> {
  const folder = isFolder ? path : disk.paths.dirname(path);
  const isFileItself = !isFolder && toUniformPath(path).endsWith(toUniformPath(`/${file}`));
  return isFileItself || isBelowFile(folder, file);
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
  const fromHome = isBelow(way, homeWay) ? `~${way.slice(homeWay.length)}` : way;
  if (belongsToPrograms(fromHome) || linked.some((one) => isBelow(way, one))) return OF_PROGRAMS;
  const isTranslation = names.some((name) => /^(i18n|locales?|translations)$/.test(name));
  const canHoldPasswords = !isFolder && !isNew && !isTranslation;
  return canHoldPasswords && passwordFile.test(names.at(-1) ?? '') ? PRIVATE : null;
}

/**
 * Reads where the home folder is, and where the links of programs lead: those in it and in
 * `~/.config`, and on this computer also those in `~/.ssh`, `~/.config/fish` and the like. A server
 * would need too long for these.
 */
export async function findPlace(
  disk: Disk,
  homeFolder: string,
  isServer = false,
): Promise<GuestPlace> {
  const home = (await disk.resolve(homeFolder)) ?? homeFolder;
  const { join } = disk.paths;
  const entries: { path: string; kind: DiskEntry['kind'] }[] = [];
  const read = async (folder: string) => {
    const found = (await disk.list(folder).catch(() => []))
      .map(({ name, kind }) => ({ path: join(folder, name), kind }))
      .filter(({ path }) => findClosedName({ home, linked: [] }, { path, isFolder: false }));
    entries.push(...found);
  };
  for (const folder of [home, join(home, '.config')]) await read(folder);
  if (!isServer) {
    const folders = entries.flatMap(({ path, kind }) => (kind === 'dir' ? path : []));
    await Promise.all([...folders, join(home, 'Library', 'LaunchAgents')].map(read));
  }
  const links = entries.filter(({ kind }) => kind === 'other');
  const targets = await Promise.all(links.map(({ path }) => disk.resolve(path).catch(() => null)));
  const linked = targets
    .filter((target) => target !== null)
    .map(toUniformPath)
    .filter((target) => !isBelow(toUniformPath(home), target));
  return { disk, home, linked, isBelowFile: createFileSearch(disk) };
}

/** Throws if guests can neither read nor write a file or folder. */
export async function requireOpen(place: GuestPlace, file: GuestFile): Promise<void> {
  const reason = findClosedName(place, file);
  if (reason) throw new Error(reason);
  if (await isInFolderWith('tolva.db', place, file)) throw new Error(PRIVATE);
  // Git takes every folder with a `HEAD` for a repository, and runs what its `config` names.
  if (await isInFolderWith('HEAD', place, file)) throw new Error(OF_PROGRAMS);
}

/**
 * Throws if guests can never write a file. Returns whether the owner must be asked, also about a
 * guest whom they trust. `lent` names the lent folders that contain the file.
 */
export async function isOwnerAskedToWrite(
  { projects, others, doubtful }: RunningFiles,
  place: GuestPlace,
  file: GuestFile,
  lent: string[],
): Promise<boolean> {
  const { path, isFolder } = file;
  if (isClosedBySystem(path, lent)) throw new Error(OF_SYSTEM);
  const way = toUniformPath(path);
  const home = toUniformPath(place.home);
  const holdsHome = (folder: string) => isBelow(home, toUniformPath(folder));
  const closed = [...projects, ...others].filter((folder) => !holdsHome(folder));
  const isRunning =
    closed.some((folder) => isBelow(way, folder)) ||
    (await isInFolderWith('dist/engine/main.js', place, file));
  if (isRunning) throw new Error(RUNNING);

  const isAbove = (project: string) => isBelow(project, isFolder ? way : posix.dirname(way));
  // A program in the home folder itself may load files from any folder there.
  const isBeside = (project: string) => holdsHome(project) && isBelow(way, project);
  return (
    (lent.length > 0 && lent.every(holdsHome)) ||
    doubtful.some((project) => !holdsHome(project) && isBelow(way, project)) ||
    projects.some((project) => isAbove(project) || isBeside(project))
  );
}
