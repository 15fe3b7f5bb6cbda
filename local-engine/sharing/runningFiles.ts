import { readdir, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, delimiter, dirname, isAbsolute, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInside, toUniformPath } from '../base/isInside';
import type { Workspace } from '../context';
import { findChromium } from '../integrations/browser/findChromium.mjs';
import { listServersInSteps } from '../integrations/connectors/mcpServers';
import { resolvePaths } from '../integrations/connectors/programFolder';

/** From what this Tolva and its connected programs run, as uniform paths. */
export interface RunningFiles {
  /** Each belongs to the programs as a whole. */
  projects: string[];
  /** What programs get, such as a file with settings, and the folders of `PATH`. */
  others: string[];
}

/** Variables whose files and folders are run or loaded. With all others, a program only works. */
const loadingVariable =
  /^((python|node|perl|ruby|ld|dyld|uv|npm_config|tolva_client).*|classpath|virtual_env|conda_prefix|.*_(options|opts))$/i;

/** Programs and commands that start what the next words name. */
const launcher = new RegExp(
  `^(${[
    'npx|npm|pnpm|yarn|bunx?|deno|node|uvx?|pipx?|poetry|pdm|hatch|conda|python[\\d.]*|pyw?',
    'ruby|bundle|perl|php|java|go|cargo|dotnet|make|just|nix|mise|direnv|docker|podman|compose',
    'env|sudo|sh|bash|zsh|cmd|pwsh|powershell|cd|source|exec|run|start|x|dlx|tool',
  ].join('|')})(\\.\\w+)?$`,
  'i',
);

/** Options without a value. After any other one, the next word does not count as the program. */
const flag =
  /^(-[aimqtuyABI]+|--(yes|quiet|rm|interactive|isolated|offline|no-[\w-]+)|[\w-]+=.*|\/[a-z])$/is;
/** The name in `--config=a` and in `PYTHONPATH=a`. */
export const valueName = /^[\w-]+=/;
const isOption = (word: string): boolean => /^-|^\/[a-z]$/i.test(word) || valueName.test(word);

/** Each of these marks the folder of a project, or of a Python that was set up for one. */
const manifests = [
  ...['package.json', 'deno.json', 'pyproject.toml', 'requirements.txt', 'setup.py'],
  ...['Cargo.toml', 'go.mod', 'Makefile', 'pyvenv.cfg', 'conda-meta'],
];

const programFile = /\.([cm]?[jt]sx?|py[cwz]?|rb|pl|php|lua|jar|sh|ps1|bat|cmd|com|exe)$/i;

const findKind = (path: string): Promise<'folder' | 'file' | null> =>
  stat(path).then(
    (stats) => (stats.isDirectory() ? 'folder' : 'file'),
    () => null,
  );

/**
 * Returns the full path that a word names, or null. On Windows, `\\name\folder` is left out, because
 * the owner's sign-in would be sent there.
 */
export function toPath(word: string): string | null {
  if (/^file:/i.test(word)) {
    try {
      return fileURLToPath(word);
    } catch {
      return null;
    }
  }
  // Python also understands `~ann`.
  const path = word.replace(/^(~|~[\w.-]+(?=[\\/])|\$HOME|\$\{HOME\})(?=[\\/]|$)/, homedir());
  const isForeign = process.platform === 'win32' && /^[\\/]{2}/.test(path);
  return isAbsolute(path) && !isForeign ? resolve(path) : null;
}

interface FoundPaths {
  /** Files and folders that are run. */
  run: string[];
  /** Files that a program works with. */
  used: string[];
  /** The folders of `PATH`. */
  searched: string[];
}

/** Returns the files with this name in the folders of `PATH`. Windows runs `npx.cmd` for `npx`. */
const findInPath = async (command: string, folders: string[]): Promise<string[]> => {
  const paths = folders.flatMap((folder) =>
    ['', '.exe', '.cmd', '.bat', '.com'].map((ending) => join(folder, command + ending)),
  );
  const kinds = await Promise.all(paths.map(findKind));
  return paths.filter((_, index) => kinds[index] === 'file');
};

/**
 * Reads a command line. Folders before the program are where it is started, as in
 * `uv --directory X run`; those after it are what it works on.
 */
async function readWords(words: string[], found: FoundPaths, hasProgram = false): Promise<void> {
  let isProgramNamed = hasProgram;
  let previous = '';
  for (const word of words) {
    const value = word.replace(valueName, '');
    const path = toPath(value);
    const kind = path && (await findKind(path));
    const canBeProgram = !isOption(word) && (!isOption(previous) || flag.test(previous));
    previous = word;
    if (!kind && /\s/.test(value)) {
      // A text such as that of `sh -c` can hold several commands.
      for (const command of value.split(/[;&|\n]+/))
        await readWords(command.split(/[\s"'`<>()[\]{},]+/).filter(Boolean), found, hasProgram);
    } else if (path && kind === 'folder') {
      if (!isProgramNamed) found.run.push(path);
      continue;
    } else if (path && !isOption(value)) {
      // `node x/server` runs `x/server.js`, and `cargo --manifest-path x/Cargo.toml` all of `x`.
      const isRun =
        programFile.test(path) ||
        manifests.includes(basename(path)) ||
        (canBeProgram && !isProgramNamed);
      (isRun ? found.run : found.used).push(path);
    }
    if (!canBeProgram || isProgramNamed) continue;
    if (!path) found.run.push(...(await findInPath(word, found.searched)));
    isProgramNamed = !launcher.test(basename(word));
  }
}

const isPathVariable = (name: string): boolean => name.toUpperCase() === 'PATH';

interface Program {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

async function readProgram({ command, args, env }: Program, found: FoundPaths): Promise<void> {
  const lists = Object.entries(env).map(([name, value = '']) => ({
    name,
    parts: value.includes('://') ? [value] : value.split(delimiter),
  }));
  found.searched.push(...lists.flatMap(({ name, parts }) => (isPathVariable(name) ? parts : [])));
  if (isAbsolute(command)) found.run.push(command);
  await readWords([command, ...args], found);
  for (const { name, parts } of lists) {
    if (isPathVariable(name)) continue;
    // A variable names no program by its place, so its files count by their names.
    for (const part of parts)
      await readWords([`--${name}=${part}`], found, !loadingVariable.test(name));
  }
}

/**
 * Returns the project to which a folder belongs: its Git repository, or the outermost folder with a
 * manifest. The home folder is never a project, even if somebody has installed a package there.
 */
async function findProject(folder: string, home: string): Promise<string> {
  let project = folder;
  for (
    let place = folder;
    !isInside(home, place) && dirname(place) !== place;
    place = dirname(place)
  ) {
    const names = await readdir(place).catch((): string[] => []);
    if (names.includes('.git')) return place;
    if (manifests.some((name) => names.includes(name))) project = place;
  }
  return project;
}

const toRealPath = (path: string): Promise<string> => realpath(path).catch(() => path);

/** Returns the folder of a file, or the folder itself, also where a link leads to it. */
async function findFolders(path: string): Promise<string[]> {
  const real = await toRealPath(path);
  if ((await findKind(real)) === 'folder') return [real];
  return [dirname(real), await toRealPath(dirname(path))];
}

export async function findRunningFiles(owner: Workspace): Promise<RunningFiles> {
  const { readerPath, runnerPath, clientFolder, dataFolder } = owner.settings;
  const own = [readerPath, runnerPath, clientFolder, findChromium() ?? readerPath];
  const found: FoundPaths = { run: own.map((path) => resolve(path)), used: [], searched: [] };
  await readProgram({ command: process.execPath, args: [], env: process.env }, found);
  for (const { setup } of await listServersInSteps(owner))
    if (setup?.type === 'stdio') await readProgram(resolvePaths(setup), found);
  const home = await toRealPath(homedir());
  // What lies in `~/.npm` and the like is closed anyway, and belongs to no project.
  const isInProject = (path: string) =>
    !isInside(path, home) || !/^\.(?!\.)/.test(path.slice(home.length + 1));
  const folders = new Set(
    (await Promise.all(found.run.filter(isInProject).map(findFolders))).flat(),
  );
  const projects = await Promise.all([
    toRealPath(resolve(dataFolder)),
    ...[...folders].map((folder) => findProject(folder, home)),
  ]);
  const toUniform = async (paths: string[]) =>
    [...new Set(await Promise.all(paths.filter(isAbsolute).map(toRealPath)))].map(toUniformPath);
  return {
    projects: [...new Set(projects.map(toUniformPath))],
    others: await toUniform([...found.searched, ...found.used, ...found.run]),
  };
}
