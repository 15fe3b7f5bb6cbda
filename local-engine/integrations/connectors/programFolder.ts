import { statSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import platformPaths, { join, type PlatformPath } from 'node:path';
import { hashOf, newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { ProgramSetup } from './mcpServers';

/**
 * Returns the folder in which a connected program starts. Python and Node.js load what they find
 * there first, so it holds nothing that others write.
 */
export const getProgramFolder = ({ settings, accountId }: Workspace, server: string): string =>
  join(settings.dataFolder, 'programs', hashOf(`${accountId}/${server}`));

/** What programs load from the folder in which they start: settings, packages and scripts. */
const loadedName =
  /^\.|^(node_modules|(package|deno|[jt]sconfig)\.json)$|\.(toml|[cm]?[jt]sx?|py[cwz]?)$/i;

/**
 * Prepares the folder for a start. What a program has stored there stays for it, but may be the text of
 * somebody else: a guest can save a page as `.npmrc`. So whatever would be loaded is moved to a folder
 * below. Without a `package.json`, `npx` would look for one in the folders above.
 */
export async function openProgramFolder(w: Workspace, server: string): Promise<string> {
  const folder = getProgramFolder(w, server);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await rm(join(folder, 'package.json'), { recursive: true, force: true });
  const names = (await readdir(folder)).filter((name) => loadedName.test(name));
  const earlier = join(folder, `earlier-${newId()}`);
  if (names.length > 0) await mkdir(earlier);
  for (const name of names) await rename(join(folder, name), join(earlier, name));
  await writeFile(join(folder, 'package.json'), '{}');
  return folder;
}

function findKind(path: string): 'file' | 'other' | null {
  try {
    return statSync(path).isFile() ? 'file' : 'other';
  } catch {
    // A long text is no valid path.
    return null;
  }
}

interface Home {
  home: string;
  paths: PlatformPath;
  kindOf: typeof findKind;
}

const getHome = (): Home => ({ home: homedir(), paths: platformPaths, kindOf: findKind });

/**
 * Returns the full path of a relative one. `.`, `./x` and files that exist in the home folder are
 * paths; other words stay as they are.
 */
function fromHome(word: string, { home, paths, kindOf }: Home): string {
  const [option = ''] = /^--?[\w-]+=/.exec(word) ?? [];
  const path = word.slice(option.length);
  if (!path || path.startsWith('-') || paths.isAbsolute(path)) return word;
  const names = path.split(paths.sep === '/' ? '/' : /[\\/]/);
  const fullPath = paths.join(home, path);
  const isPath =
    /^\.\.?$/.test(names[0] ?? '') ||
    kindOf(fullPath) === 'file' ||
    (names.length > 1 && kindOf(fullPath) !== null);
  return isPath ? option + fullPath : word;
}

/** These take a plain word as the name of a package, also if there is such a file. */
const packageRunner = /^(npx|bunx|uvx|pipx)(\.\w+)?$/i;

/** Users mean relative paths in the setup of a program from their home folder. */
export function resolvePaths(
  { command, args, env, ...setup }: ProgramSetup,
  at = getHome(),
): ProgramSetup {
  const { basename, delimiter } = at.paths;
  const isPackage = (word: string) =>
    packageRunner.test(basename(command)) && /^[\w-]+$/.test(word);
  const resolveList = (value: string) =>
    value
      .split(delimiter)
      .map((part) => fromHome(part, at))
      .join(delimiter);
  return {
    ...setup,
    command: /[\\/]/.test(command) ? fromHome(command, at) : command,
    args: args.map((arg) => (isPackage(arg) ? arg : fromHome(arg, at))),
    env: Object.fromEntries(Object.entries(env).map(([name, value]) => [name, resolveList(value)])),
  };
}
