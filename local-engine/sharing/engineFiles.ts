import { realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, delimiter, dirname, join, type PlatformPath, parse, resolve } from 'node:path';
import type { Workspace } from '../context';
import { findChromium } from '../integrations/browser/findChromium.mjs';
import type { Disk } from '../integrations/computers/sharedFolder';
import { listServersInSteps } from '../integrations/connectors/mcpServers';
import { isSourceFile } from './protectedFiles';

const listAncestors = (path: string, paths: PlatformPath): string[] => {
  const parent = paths.dirname(path);
  return parent === path ? [path] : [path, ...listAncestors(parent, paths)];
};

/**
 * Returns whether a path is in a folder that holds this file. The file itself counts before it
 * exists: by creating it, a guest would close the folder to everybody.
 */
async function isInFolderWith(file: string, disk: Disk, path: string): Promise<boolean> {
  const places = listAncestors(path, disk.paths).map((folder) => disk.paths.join(folder, file));
  const exists = (place: string) =>
    disk.stat(place).then(
      () => true,
      () => false,
    );
  const isFileItself = places.some((place) => place.toLowerCase() === path.toLowerCase());
  return isFileItself || (await Promise.all(places.map(exists))).includes(true);
}

/** Returns whether a path is in the data folder of a Tolva. */
export const isEngineData = (disk: Disk, path: string): Promise<boolean> =>
  isInFolderWith('tolva.db', disk, path);

const findStats = (path: string) => stat(path, { bigint: true }).catch(() => null);

interface FileLocation {
  /** The number of the folder on its disk, which is the same by every path that leads there. */
  folder: string;
  name: string;
  /** False for a folder, and if nothing has this name yet. */
  isFile: boolean;
}

async function locate(path: string): Promise<FileLocation | null> {
  const realPath = await realpath(path).catch(() => path);
  const [folder, file] = await Promise.all([dirname(realPath), realPath].map(findStats));
  if (!folder) return null;
  const name = basename(realPath).toLowerCase().normalize('NFC');
  return { folder: `${folder.dev}:${folder.ino}`, name, isFile: file?.isFile() ?? false };
}

/** A longer command line contains texts, not more files. */
const MAX_WORDS = 200;

/**
 * The words of an argument that can name a file, as in `--config=a.json` or `sh -c "node b.js"`. A
 * path such as `\\name\folder` is left out: Windows would send the owner's sign-in there.
 */
const listWords = (argument: string): string[] =>
  [argument, argument.slice(argument.indexOf('=') + 1), ...argument.split(/[\s"'`=;&|<>()]+/)]
    .filter((word) => /^(?!-|[\\/]{2})./.test(word))
    .map((word) => word.replace(/^(~|\$HOME)(?=[\\/]|$)/, homedir()));

/**
 * Returns the paths that a command line can mean: in the home folder, where its program starts, in
 * the folders that it names, and in those in which programs are searched.
 */
async function listNamedPaths(commandLine: string[]): Promise<string[]> {
  const words = [...new Set(commandLine.flatMap(listWords))].slice(0, MAX_WORDS);
  const paths = words.map((word) => resolve(homedir(), word));
  const stats = await Promise.all(paths.map(findStats));
  const folders = [
    ...paths.filter((_, index) => stats[index]?.isDirectory()),
    ...(process.env.PATH ?? '').split(delimiter),
    dirname(process.execPath),
  ];
  return [...paths, ...folders.flatMap((folder) => words.map((word) => resolve(folder, word)))];
}

/** A named module may lack its ending, and Windows runs `npx.cmd` for `npx`. */
const isSameOrBeside = (file: FileLocation, named: FileLocation): boolean =>
  file.folder === named.folder &&
  (file.name === named.name ||
    (isSourceFile(file.name) && (named.isFile || parse(file.name).name === named.name)));

/** Names what `npx`, `uv` and others run in a folder. */
const projectFile = /^((package|deno)\.json|pyproject\.toml|uv\.(toml|lock))$/;

/** Returns whether the command line of a program of this engine names a file or one beside it. */
async function isInCommandLine(owner: Workspace, path: string): Promise<boolean> {
  const [file, folder, home] = await Promise.all(
    [path, dirname(path), join(homedir(), 'any')].map(locate),
  );
  if (!file) return false;
  const programs = (await listServersInSteps(owner)).flatMap(({ setup }) =>
    setup?.type === 'stdio' ? [[setup.command, ...setup.args]] : [],
  );
  const isProjectFile = projectFile.test(file.name);
  // Programs start in the home folder, where `npx` and `python -m` look for their parts first.
  const isAtStart = programs.length > 0 && file.folder === home?.folder;
  if (isAtStart && (isProjectFile || isSourceFile(file.name))) return true;
  const own = [process.execPath, owner.settings.readerPath, findChromium() ?? ''];
  const paths = new Set((await Promise.all([own, ...programs].map(listNamedPaths))).flat());
  const named = await Promise.all([...paths].map(locate));
  const isNamed = (one: FileLocation) =>
    isSameOrBeside(file, one) ||
    (isProjectFile && one.folder === folder?.folder && one.name === folder.name);
  return named.some((one) => one !== null && isNamed(one));
}

/**
 * Returns whether a file belongs to a Tolva or to a program that this engine runs. A server may be
 * this same computer, so its files are looked up here too.
 */
export const isEngineProgram = async (
  owner: Workspace,
  disk: Disk,
  path: string,
): Promise<boolean> =>
  (await isInFolderWith('dist/engine/main.js', disk, path)) || isInCommandLine(owner, path);
